import type { DatabaseSync } from 'node:sqlite';
import type { MakeWriter } from './store.ts';

/** The content of files, in parts: they may be larger than the database takes in one piece. */
export function stored_files(sqlite: DatabaseSync, writer: MakeWriter) {
  sqlite.exec(`
    CREATE TABLE IF NOT EXISTS file_parts (
      key TEXT, part INTEGER, data BLOB, PRIMARY KEY (key, part)
    );
  `);
  // The keys of uploads have a space until these are whole. Here are those that a killed server has left.
  sqlite.exec("DELETE FROM file_parts WHERE key LIKE '% %'");
  const file_sizes = sqlite.prepare(
    'SELECT length(data) AS size FROM file_parts WHERE key = ? ORDER BY part',
  );
  const file_piece = sqlite.prepare(
    'SELECT substr(data, ?, ?) AS data FROM file_parts WHERE key = ? AND part = ?',
  );
  const add_to_file = writer(
    'INSERT INTO file_parts SELECT ?, count(*), ? FROM file_parts WHERE key = ?',
  );
  const rename_file = writer('UPDATE file_parts SET key = ? WHERE key = ?');
  const drop_file = writer('DELETE FROM file_parts WHERE key = ?');

  return {
    /** The content of a file from one byte to another, which is left out. It is read while it is sent. */
    file(
      key: string,
      from = 0,
      to = Number.POSITIVE_INFINITY,
    ): ReadableStream<Uint8Array> | undefined {
      const sizes = file_sizes.all(key).map(({ size }) => Number(size));
      if (!sizes.length) return undefined;
      let [part, begin] = [0, 0];
      return new ReadableStream({
        pull(controller) {
          // An upload may end with an empty part.
          const wanted = Math.max(from, begin);
          while (part < sizes.length && begin + (sizes[part] as number) <= wanted) {
            begin += sizes[part++] as number;
          }
          const size = sizes[part];
          if (size === undefined || begin >= to) {
            controller.close();
            return;
          }
          const start = Math.max(0, from - begin);
          const piece = file_piece.get(start + 1, Math.min(size, to - begin) - start, key, part);
          begin += size;
          part++;
          // Somebody may have deleted it meanwhile.
          if (piece) controller.enqueue(piece.data as Uint8Array);
          else controller.error(new Error('The file is gone'));
        },
      });
    },
    add_to_file: (key: string, data: Uint8Array): void => void add_to_file.run(key, data, key),
    rename_file: (from: string, to: string): void => void rename_file.run(to, from),
    drop_file: (key: string): void => void drop_file.run(key),
  };
}
