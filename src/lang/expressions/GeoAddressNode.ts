/*
 * The address is read unconverted from the stored val, and the display text is made from it by the
 * geolocation helper.
 */
import { get_address } from '@/geolocation/k_location';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { StaticExpression } from './StaticExpression';

/** A fixed geographic address, as a record or in its older text form. */
export class GeoAddressNode extends StaticExpression {
  static override lang_constructor = 'GeoAddressNode';

  override get_static(): AuthorValue {
    return this.json._raw_child('val');
  }
  override get_literal(): AuthorValue {
    return this.get_static();
  }
  get_address(): string {
    // Calls the imported function of the same name, not this method.
    return get_address(this.get_static());
  }
  override type(): string {
    return 'GeoAddress';
  }
  override get_eval_value(): KtypeObject {
    // The same for both stored forms, as the value is not inspected.
    return ktypes.get('geographic_address');
  }
  override display(): string {
    return this.get_address();
  }
}
