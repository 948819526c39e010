import { md5 } from 'js-md5';
import { well_formed } from './uri';

/** An MD5 hasher, whatever algorithm and encodings its callers name. */
export function create_hash(_algorithm?: string) {
  const hasher = md5.create();
  return {
    /** Appends the text's UTF-8 bytes. */
    update(text: string, _encoding?: string): void {
      hasher.update(well_formed(text));
    },
    /** 32 lower-case hexadecimal digits. Ask once. */
    digest(_encoding?: string): string {
      return hasher.hex();
    },
  };
}
