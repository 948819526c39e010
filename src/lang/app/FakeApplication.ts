import { AppNode } from '@/lang/nodes';

/** The application as the definition of one of its versions tells it. */
export class Application extends AppNode {
  appname(): string {
    return this.json.child('_id').get() as string;
  }
  domain(): string | null {
    return (this.json.child('primary_domain').get() as string) ?? null;
  }
}
