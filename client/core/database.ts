// Records that the page keeps in a database of the browser.

/** Undefined where the browser has none. */
export type Databases = Pick<IDBFactory, 'open'> | undefined;

/** One transaction: settles when what it wrote is on the disk, or nothing of it. */
export type Transact = <Answer = unknown>(
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest<Answer> | undefined,
) => Promise<Answer>;

/** Phones cut a connection that they have put to sleep, so each transaction opens its own. */
export function openStore(
  databases: Databases,
  {
    database: name,
    store: storeName,
    keyPath,
  }: Readonly<Record<'database' | 'store' | 'keyPath', string>>,
): Transact {
  const open = () =>
    new Promise<IDBDatabase>((resolve, reject) => {
      if (!databases) throw new Error('this browser has no database');
      const request = databases.open(name, 1);
      request.onupgradeneeded = () => request.result.createObjectStore(storeName, { keyPath });
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    });

  return async <Answer>(
    mode: IDBTransactionMode,
    ask: (store: IDBObjectStore) => IDBRequest<Answer> | undefined,
  ) => {
    const database = await open();
    try {
      return await new Promise<Answer>((resolve, reject) => {
        // In the cold a phone may be off a moment later.
        const transaction = database.transaction(storeName, mode, { durability: 'strict' });
        const request = ask(transaction.objectStore(storeName));
        transaction.oncomplete = () => resolve(request?.result as Answer);
        transaction.onabort = () => reject(transaction.error ?? request?.error);
      });
    } finally {
      database.close();
    }
  };
}
