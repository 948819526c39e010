import type { StoredJSON } from '@/lang/contracts/values';
import { raw_to_child_names } from '@/lang/json';
import { BoxClass } from '@/u/shared/async/autorun';
import { Dependency, type DependencyClass } from '@/u/shared/async/dependency';
import { is_record, own } from '@/u/shared/k_object';

export type Scalar = string | number | boolean | null | undefined;

const scalar_of = (value: StoredJSON): Scalar => (is_record(value) ? null : value);
const id_of = (value: StoredJSON): string | null => own(value, 'id') ?? null;
export const is_empty = (value: StoredJSON): boolean => value == null;

/**
 * What computations follow of one place, each part for itself: who reads a name doesn't run again when
 * another text changes. A part is made by the first that reads it, since most places have no reader.
 */
export class Readers {
  private scalar_box: BoxClass<Scalar> | undefined = undefined;
  private empty_box: BoxClass<boolean> | undefined = undefined;
  private type_box: BoxClass<string> | undefined = undefined;
  private id_box: BoxClass<string | null> | undefined = undefined;
  private known_names: string[] | undefined = undefined;
  private names_dependency: DependencyClass | undefined = undefined;
  private raw_dependency: DependencyClass | undefined = undefined;

  scalar(value: StoredJSON): Scalar {
    this.scalar_box ??= new BoxClass(scalar_of(value));
    return this.scalar_box.get();
  }
  empty(value: StoredJSON): boolean {
    this.empty_box ??= new BoxClass(is_empty(value));
    return this.empty_box.get();
  }
  raw_type(value: StoredJSON): string {
    this.type_box ??= new BoxClass<string>(typeof value);
    return this.type_box.get();
  }
  id(value: StoredJSON): string | null {
    this.id_box ??= new BoxClass(id_of(value));
    return this.id_box.get();
  }
  names(value: StoredJSON): string[] {
    this.names_dependency ??= Dependency();
    this.names_dependency.register();
    this.known_names ??= raw_to_child_names(value);
    return this.known_names;
  }
  /** Of everything at the place and below. */
  raw(): DependencyClass {
    this.raw_dependency ??= Dependency();
    return this.raw_dependency;
  }

  /** The place has another value, or may have. */
  update(value: StoredJSON): void {
    this.scalar_box?.set(scalar_of(value));
    this.empty_box?.set(is_empty(value));
    this.type_box?.set(typeof value);
    this.id_box?.set(id_of(value));
    const old = this.known_names;
    if (!old) return;
    const names = raw_to_child_names(value);
    const is_same = names.length === old.length && names.every((name, at) => name === old[at]);
    if (!is_same) this.forget_names();
  }
  /** One entry has changed. The names of thousands are worked out again only for a reader. */
  update_entry(value: StoredJSON, key: string, comes_or_goes: boolean): void {
    if (comes_or_goes) this.forget_names();
    if (key === 'id') this.id_box?.set(id_of(value));
  }
  update_raw(): void {
    this.raw_dependency?.invalidate();
  }
  private forget_names(): void {
    this.known_names = undefined;
    this.names_dependency?.invalidate();
  }
}
