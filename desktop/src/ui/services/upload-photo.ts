import { reportHandled } from '../../shared/report-handled';
import { uploadThroughDesktop } from './api-client';

/** The service takes any file for a picture, and the one that was there before is lost. */
export async function uploadPhoto<Reply>(path: string, file: File): Promise<Reply> {
  await checkPhoto(file);
  return uploadThroughDesktop(path, file);
}

async function checkPhoto(file: File): Promise<void> {
  try {
    (await createImageBitmap(file)).close();
  } catch (error) {
    reportHandled(error);
    throw new Error(`"${file.name}" can't be shown as a picture. Choose another one.`, { cause: error });
  }
}
