/** Files that people uploaded, kept with the other records. */
import { randomUUID } from 'node:crypto';
import type { Table } from '../data-file';
import { areaState, type Service } from '../service';

export interface StoredFile {
  id: string;
  userId: string;
  name: string;
  type: string;
  /**
   * Counts the bytes themselves, not the longer base64 text.
   */
  size: number;
  base64: string;
}

class Files {
  private readonly files: Table<StoredFile>;

  constructor(service: Service) {
    this.files = service.data.table('files');
  }

  get(id: string): StoredFile | undefined {
    return this.files.get(id);
  }

  /**
   * Reads the whole upload into memory before anything is stored, so a failed read leaves no
   * record. A file of 3 bytes gets size 3 and 4 characters of base64. A missing name or type is
   * filled in.
   */
  async keep(userId: string, file: File): Promise<StoredFile> {
    const id = randomUUID();
    const bytes = Buffer.from(await file.arrayBuffer());
    return this.files.set(id, {
      id,
      userId,
      name: file.name || 'attachment',
      type: file.type || 'application/octet-stream',
      size: bytes.length,
      base64: bytes.toString('base64'),
    });
  }
}

export const filesOf = areaState((service) => new Files(service));
