/** The conversations that held up the page, kept for its next start. */
function open(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open('held-up', 1);
    // Runs only when the database is new or its version rises, so another object store needs a
    // higher number than 1 above.
    request.onupgradeneeded = () => request.result.createObjectStore('conversations');
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

async function run<Value>(
  mode: IDBTransactionMode,
  work: (store: IDBObjectStore) => IDBRequest<Value>,
): Promise<Value> {
  const database = await open();
  const transaction = database.transaction('conversations', mode);
  const request = work(transaction.objectStore('conversations'));
  return new Promise((resolve, reject) => {
    // Waits for the whole transaction, not just the request: a write has then been committed, and
    // the result of a read is there as well.
    transaction.oncomplete = () => {
      database.close();
      resolve(request.result);
    };
    transaction.onabort = () => reject(transaction.error);
  });
}

export const readNotes = () => run('readonly', (store) => store.getAllKeys());
/**
 * The id is the key and `true` a mere filler, so noting a conversation twice leaves one entry.
 */
export const writeNote = (sessionId: string) => run('readwrite', (store) => store.put(true, sessionId));
export const deleteNote = (sessionId: string) => run('readwrite', (store) => store.delete(sessionId));
