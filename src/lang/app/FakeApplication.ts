import { AppNode } from '@/lang/nodes';

/** The application as the definition of one of its versions tells it. */
export class Application extends AppNode {
  static override lang_constructor = 'FakeApplication';

  appname(): string | null {
    return this.json.text('_id');
  }
  domain(): string | null {
    return this.json.text('primary_domain');
  }
}
