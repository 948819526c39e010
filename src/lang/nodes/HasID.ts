import { HasProperties } from './HasProperties';

/** A node that exists when it has an id. */
export abstract class HasID extends HasProperties {
  static override lang_constructor = 'HasID';

  override exists(): boolean {
    return this.json.child('id').exists();
  }
  override has_id(): boolean {
    return true;
  }
  is_malformed(): boolean {
    return false;
  }
  display(): string {
    return `AppNode<${this.id()}>`;
  }
}
