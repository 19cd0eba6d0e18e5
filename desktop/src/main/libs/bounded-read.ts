/** All the bytes of a stream; fails with the given text as soon as there are more than `most`. */
export async function readAtMost(
  stream: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
  most: number,
  tooLarge: string,
): Promise<Buffer<ArrayBuffer>> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of stream) {
    size += piece.length;
    if (size > most) throw new Error(tooLarge);
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
