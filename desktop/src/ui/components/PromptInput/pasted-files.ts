/**
 * Files that a paste brings. Text copied from a document comes with a picture of itself; there the text is what the
 * user means.
 */
export function pastedFiles({ files, types }: Pick<DataTransfer, 'files' | 'types'>): File[] {
  const isDocumentText = types.includes('text/html') && types.includes('text/plain');
  return isDocumentText ? [] : [...files];
}
