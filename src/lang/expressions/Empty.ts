/*
 * The end of a chain or an absent member is represented by this node, so callers need no null
 * test: is_empty stops the type walk along a chain, and the static value is null.
 */
import type { KtypeObject } from '@/lang/contracts/ktype';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { new_expression } from '@/lang/nodes';
import type { Expression } from './Expression';
import { StaticExpression } from './StaticExpression';

export class Empty extends StaticExpression {
  static override lang_constructor = 'Empty';

  override get_static(): null {
    return null;
  }
  override is_empty(): boolean {
    return true;
  }
  override get_ktype(): KtypeObject {
    return ktypes.get(kestro_null);
  }
  override display(): string {
    // Added after the last link's text, this leaves a chain's display unchanged.
    return '';
  }
  override type(): string {
    return 'Empty';
  }
  override get_spot(): string {
    return 'Atom';
  }
  /** Empty again, so that code can walk into an object literal that is absent. */
  entry(name: string): Expression {
    return new_expression(this.json.child(name), this.owner);
  }
}
