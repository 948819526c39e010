/*
 * Makes the sets of choices that rows of a panel offer, and lists what such a row holds. A listing
 * function is wrapped in a class whose instances keep only what they were made with and run the
 * function again at each question, so that answers follow the definition as it changes. Callers
 * get a class by its name and make an instance with the arguments its list expects.
 */
import type { DropdownContents } from '@/editor/dropdown_contents';
import type { EditorSets } from '@/editor/host';
import type { Choices, DropdownItem, EditorField } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import * as ktypes from '@/lang/ktypes';

/** Offers what the list gives for what it was made with. */
const set_of = (list: (...given: AuthorValue[]) => DropdownItem[]) =>
  class implements Choices {
    readonly given: AuthorValue[];
    constructor(...given: AuthorValue[]) {
      this.given = given;
    }
    /** As of other dropdowns. */
    sections(): Record<string, DropdownItem[]> {
      return { '': list(...this.given) };
    }
    private find(value: AuthorValue): DropdownItem | undefined {
      // Compares by identity, so 1 doesn't match "1". Of two items with one value the first gives
      // the display.
      return list(...this.given).find((item) => item.value === value);
    }
    contains(value: AuthorValue): boolean {
      return !!this.find(value);
    }
    get_display(value: AuthorValue): string | undefined {
      return this.find(value)?.display;
    }
  };

const to_item = (element: GenericElement): DropdownItem => ({
  display: element.get_name(),
  value: element.id(),
});

/**
 * Goes depth first, each child before what it holds, and leaves out the element itself: a root
 * with A, which holds B, and then C gives A, B, C.
 */
export const below = (element: GenericElement): GenericElement[] =>
  element
    .elements()
    .to_array()
    .flatMap((child) => [child, ...below(child)]);

const sets: { [Name in keyof EditorSets]: EditorSets[Name] } = {
  CustomFields: set_of(
    ({ ktype_name }) => ktypes.get(ktype_name).custom_type()?.writeable_fields() ?? [],
  ),
  Filtered: set_of((set: DropdownContents, keeps) =>
    Object.values(set.sections())
      .flat()
      .filter(({ value }) => keeps(value)),
  ),
  PageElementsByType: set_of((node: AuthorValue, types?: string[]) => {
    // Without a node or a root the list is empty. Without `types` every element below the root is
    // offered.
    const elements = node?.root() ? below(node.root()) : [];
    return elements.filter((one) => !types || types.includes(one.type())).map(to_item);
  }),
  Object: set_of((choices: Record<string, string>) =>
    Object.entries(choices).map(([value, display]) => ({ value, display })),
  ),
  ParentElements: set_of((element: GenericElement) =>
    [...element.parents(), ...element.elements()].map(to_item),
  ),
  // The plugin's maker alone knows them.
  PluginChoices: class extends set_of(() => []) {
    /**
     * Its list is empty, so without this each value would count as one that isn't offered, and the
     * check of properties would report it.
     */
    override contains() {
      return true;
    }
  },
};

export const get_set = <Name extends keyof EditorSets>(name: Name): EditorSets[Name] => sets[name];

/** What a row of a panel offers. */
export const choices_of = ({ set }: EditorField): readonly DropdownItem[] =>
  Array.isArray(set) ? set : set ? Object.values((set as DropdownContents).sections()).flat() : [];
