import { desktopBridge } from './desktop-bridge';
import { fileService } from './web-file-service';

/** Saves a text as a file: where the user wants it, or as a download without the desktop. False when they cancelled. */
export async function saveTextDownload(content: string, defaultPath: string, mimeType: string): Promise<boolean> {
  const save = desktopBridge()?.saveTextFile;
  if (save) return (await save({ content, defaultPath })).saved;
  fileService.downloadFile(content, defaultPath, mimeType);
  return true;
}
