import type { EditorLib } from '@/editor/host';
import { type LibObject, or_throw } from '@/lib';

/** An application known by its name alone. */
export class Application {
  static lang_constructor = 'Application';

  private readonly name: string;

  constructor(appname: string) {
    this.name = appname;
  }
  appname(): string {
    return this.name;
  }
  /** The editor knows it. */
  domain(): string | null {
    return (or_throw() as LibObject & EditorLib).app_domain();
  }
}
