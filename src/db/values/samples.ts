import type { DB } from '@/db/db';
import { dehydrate_prefix } from '@/db/hydrate';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { StaticList } from './StaticList';

/* What stands in for real data in previews: samples answer as things, fields and lists do. */

/** Begins the id of a sample thing; the id of its data type follows. */
export const SAMPLE_PREFIX = 'sample:';

export class SampleObject {
  /**
   * The id as it was given, even where value fell back to the null type. _id() is made from this
   * one, _type() and dehydrate() from the id of value.
   */
  readonly id: string;
  readonly value: KtypeObject;

  constructor(ktype_id: string) {
    this.id = ktype_id;
    this.value = known_type(ktype_id);
  }
  static rehydrate(_db: DB, payload: string): SampleObject {
    return new SampleObject(payload);
  }

  child(name: string): SampleNode {
    return new SampleNode(this, name);
  }
  dehydrate(): string {
    return dehydrate_prefix('SampleObject') + this.value.id();
  }
  _id(): string {
    return SAMPLE_PREFIX + this.id;
  }
  _type(): string {
    return this.value.id();
  }
  /**
   * Compares the texts, so two samples of one type are equal although they are different
   * instances. Null and values without dehydrate give false.
   */
  is_equal_to(other: AuthorValue): boolean {
    return typeof other?.dehydrate === 'function' && other.dehydrate() === this.dehydrate();
  }
  precache(): void {}
  exists(): boolean {
    return false;
  }
  ignore_privacy(): this {
    return this;
  }
  get(): void {}
  is_logged_in(): void {}
  get_email(): void {}
}

/**
 * A lookup that throws and a type that says it is missing both end in the null type.
 */
function known_type(ktype_id: string): KtypeObject {
  try {
    const type = ktypes.get(ktype_id);
    if (!type.is_missing()) return type;
  } catch {
    // The id names nothing that this app has.
  }
  return ktypes.get(kestro_null);
}

export class SampleNode {
  readonly object: SampleObject | undefined;
  readonly name: string | undefined;
  readonly value: KtypeObject | undefined;

  /**
   * A given type wins over the lookup by name. rehydrate relies on this: it knows the type id
   * alone, so its node has neither object nor name.
   */
  constructor(object?: SampleObject, name?: string, type?: KtypeObject) {
    this.object = object;
    this.name = name;
    this.value = type ?? (name ? object?.value.get_message(name).ret_ktype() : undefined);
  }
  static rehydrate(_db: DB, payload: string): SampleNode {
    return new SampleNode(undefined, undefined, ktypes.get(payload));
  }

  get(): AuthorValue {
    return this.value?.get_sample();
  }
  raw(): AuthorValue {
    return this.get();
  }
  set(): void {}
  push(): void {}
  remove(): void {}
  dehydrate(): string {
    return dehydrate_prefix('SampleNode') + (this.value?.id() ?? kestro_null);
  }
}

export class SampleList extends StaticList {
  constructor(ktype_id: string) {
    const type = ktypes.get(ktype_id);
    super([type.get_sample(), type.get_sample()], undefined, ktype_id);
  }
  static override rehydrate(_db: DB, payload: string): SampleList {
    return new SampleList(payload);
  }
}
