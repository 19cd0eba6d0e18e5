/** A file that was chosen in a composer and not sent yet. */
export interface ChosenFile {
  id: string;
  name: string;
  size: number;
  status: 'uploading' | 'uploaded' | 'error';
  error?: string;
}

const CUT_SHORT = 'The upload was cut short. Remove it and attach the file again.';

/** The bytes of a file that was on its way went with the page. */
export const asLeft = <File extends ChosenFile>(file: File): File =>
  file.status === 'uploading' ? { ...file, status: 'error', error: CUT_SHORT } : file;
