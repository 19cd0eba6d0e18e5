/** A speech bubble with two lines in it, in a square from 20 to 124. */
const PRODUCT_MARK_PATH =
  'M72 118.5A46.5 46.5 0 1 1 118.5 72V99.2A19.3 19.3 0 0 1 99.2 118.5Z' +
  'M54 64.5H90A4.5 4.5 0 0 1 90 73.5H54A4.5 4.5 0 0 1 54 64.5Z' +
  'M72 85.5H90A4.5 4.5 0 0 1 90 94.5H72A4.5 4.5 0 0 1 72 85.5Z';
const MARK = { start: 20, side: 104 };
const DARK = '#101214';
const LIGHT = '#FFFFFF';

/** The text as a QR code with the product's mark in its middle, as the data URL of a PNG image. */
export async function renderProfileQrCode(text: string, size: number): Promise<string> {
  const { toCanvas } = await import('qrcode');
  const canvas = document.createElement('canvas');
  // With the strongest correction the code still reads with its middle covered.
  await toCanvas(canvas, text, {
    errorCorrectionLevel: 'H',
    margin: 4,
    width: size,
    color: { dark: DARK, light: LIGHT },
  });
  const paint = canvas.getContext('2d');
  if (!paint) throw new Error('QR canvas is unavailable');
  const plate = (size * 40) / 212;
  const mark = (size * 32) / 212;
  paint.fillStyle = LIGHT;
  paint.beginPath();
  paint.roundRect((size - plate) / 2, (size - plate) / 2, plate, plate, plate / 4);
  paint.fill();
  paint.translate((size - mark) / 2, (size - mark) / 2);
  paint.scale(mark / MARK.side, mark / MARK.side);
  paint.translate(-MARK.start, -MARK.start);
  paint.fillStyle = DARK;
  paint.fill(new Path2D(PRODUCT_MARK_PATH), 'evenodd');
  return canvas.toDataURL('image/png');
}
