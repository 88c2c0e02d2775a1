import { storageFailure } from "./storageFailure";

const STORE = "entries";

/** A database with one object store. Each call of the result is one transaction on it. */
export function openObjectStore(databaseName: string) {
  let connection: Promise<IDBDatabase> | undefined;

  const connect = () =>
    new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open(databaseName);
      request.onupgradeneeded = () => request.result.createObjectStore(STORE);
      request.onerror = () => reject(request.error);
      request.onsuccess = () => {
        request.result.onclose = () => {
          connection = undefined;
        };
        resolve(request.result);
      };
    });

  async function run<T>(
    mode: IDBTransactionMode,
    work: (store: IDBObjectStore) => IDBRequest<T> | undefined,
  ) {
    connection ??= connect();
    // Strict durability: an edit is acknowledged only once it has reached the disk.
    const transaction = (await connection).transaction(STORE, mode, { durability: "strict" });
    return new Promise<T | undefined>((resolve, reject) => {
      transaction.onabort = () => reject(transaction.error);
      try {
        const request = work(transaction.objectStore(STORE));
        transaction.oncomplete = () => resolve(request?.result);
        // Else a write waits until this thread, busy drawing, has heard of each request. A read must
        // not be cut short so: a large value arrives after its transaction.
        if (mode === "readwrite") transaction.commit();
      } catch (error) {
        reject(error);
        transaction.abort();
      }
    });
  }

  return async <T>(
    mode: IDBTransactionMode,
    work: (store: IDBObjectStore) => IDBRequest<T> | undefined,
  ) => {
    try {
      return await run(mode, work);
    } catch (cause) {
      connection = undefined;
      const full = cause instanceof DOMException && cause.name === "QuotaExceededError";
      throw storageFailure(full, cause);
    }
  };
}
