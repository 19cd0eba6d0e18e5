/**
 * Turns base64 text into bytes and bytes into base64, by way of a string with one character per
 * byte, the form that `atob` and `btoa` work on.
 */
export function decodeBase64(text: string): Uint8Array<ArrayBuffer> {
  const characters = atob(text);
  const bytes = new Uint8Array(characters.length);
  for (let index = 0; index < characters.length; index += 1) bytes[index] = characters.charCodeAt(index);
  return bytes;
}

export function encodeBase64(bytes: Uint8Array): string {
  let characters = '';
  // One call takes only so many arguments.
  for (let from = 0; from < bytes.length; from += 0x8000) {
    characters += String.fromCharCode(...bytes.subarray(from, from + 0x8000));
  }
  return btoa(characters);
}
