import type { AuthorValue } from '@/lang/contracts/values';

/** For results that stay as the service gives them. */
export class PassThroughValue {
  display(): string {
    return 'Pass Through';
  }
  extract(value: AuthorValue): AuthorValue {
    return value;
  }
}
