import { STATE_NOT_READY } from '@/constants/elements';
import { ListBeginning } from '@/core/core_elements/shared/lists';
import { answer_page_turns } from '@/core/core_elements/shared/page_turns';
import { RepeatingGroupLayoutStyle } from '@/core/core_elements/shared/repeating_layout';
import { spinner } from '@/core/status_bar';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { type Autorun, Watcher, wait_for_updates } from '@/u/shared/async/autorun';
import { MakeSwitch } from '@/u/shared/async/k_async';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** From this runtime version on a list goes as soon as another is to be shown. */
const VERSION_OVERRIDES = 29;
const NO_DATA = 'no data';

type Items = AuthorValue[];

/**
 * What an element of a web page shows of its list: a page, or as much as somebody has scrolled to.
 * `RunRepeatingComponent` asks it for the items of cells and rows, which go with their items and stand in
 * the document in the order of these. In the editor nobody reads a list: its canvas repeats what the
 * author works on.
 */
export abstract class ListLayout extends RepeatingGroupLayoutStyle {
  abstract readonly type: 'RepeatingGroup' | 'Table';
  declare readonly instance: WebElementInstance;

  /** On while nothing loads. */
  readonly finished_loading_switch = MakeSwitch(null, 'loading_switch');
  /** Fields that the items bring along. The others are loaded when a cell asks for them. */
  extra_fields: string[] = [];
  /** Ends the one that turns. */
  spinner: (() => void) | null = null;
  /** Names the list that was seen last. */
  previous_search: string | undefined = undefined;
  _raw_list_data_watcher: Autorun<Items> | undefined = undefined;
  private readonly beginning = new ListBeginning();

  abstract total_number_of_cells(): number;
  /** How many cells it takes to fill what can be seen. */
  abstract guess_number_of_cells(repeating: WebElementInstance): number;
  /** The cells beside each other, across the direction in which the list scrolls. */
  abstract estimate_one_row(): number;

  /** To be called when cells have moved. */
  rearrange(): void {}

  override do_register(): void {
    super.do_register();
    if (!this.instance.run_mode()) return;
    this.follow_list();
    this.setup_messages();
  }
  /** Another list is shown from its start. */
  private follow_list(): void {
    const is_kept = this.keeps_list();
    const computed: () => AuthorValue = this.instance.state('list_data', undefined, true);
    if (is_kept) this.set_list_data(STATE_NOT_READY);
    this.set_show_range(0);
    this.instance.autorun(() => {
      const list = is_kept ? computed() : this.list_data();
      const search: string = list?.dehydrate?.() ?? NO_DATA;
      if (search === this.previous_search) return;
      this.previous_search = search;
      if (is_kept) this.set_list_data(search === NO_DATA ? null : list);
      this.set_show_range(0);
    });
  }
  setup_messages(): void {
    answer_page_turns(this.instance, {
      page_size: () => this.total_number_of_cells(),
      is_stable: () => this.stable_pagination(),
    });
  }
  override destroy(): void {
    super.destroy();
    this._raw_list_data_watcher?.destroy();
    this.remove_spinner();
  }

  /** Whether a list stays on show while the next one loads. */
  protected keeps_list(): boolean {
    return or_throw().kestro_version() < VERSION_OVERRIDES;
  }

  list_data(): AuthorValue {
    return this.instance.state('list_data');
  }
  set_list_data(value: AuthorValue): void {
    this.instance.state('list_data', value);
  }
  /** To be called with the items on show. */
  note_items(items: readonly AuthorValue[]): void {
    if (!this.beginning.is_another(this.previous_search, items)) return;
    this.instance.drawn_node?.scrollTop(0).scrollLeft(0);
  }

  /** The place of the first item on the page, from 0. */
  show_range(): number {
    return this.instance.state('show_range') ?? 0;
  }
  set_show_range(position: number): void {
    this.instance.state('show_range', position);
  }
  /** Whether every page begins at a multiple of its size. */
  stable_pagination(): boolean {
    return !!this.instance.get_static_property('stable_pagination');
  }
  compute_extra_fields(): void {
    this.extra_fields = [];
  }
  /** So many items of the list, from that one on. */
  items(start: number, length: number): Items {
    return (
      this.list_data()?.with_extra_fields?.(this.extra_fields).get_children(start, length) ?? []
    );
  }

  /** From now on these items are on show. */
  init_raw_list_watcher(start: () => number, length: () => number): void {
    this._raw_list_data_watcher?.destroy();
    const watcher = Watcher(() => this.items(start(), length()));
    this._raw_list_data_watcher = watcher;
    watcher.on_not_ready(() => this.set_loading(true));
    watcher.on_value(() => {
      this.set_loading(true);
      // Until then the cells take in what is new to them.
      wait_for_updates(() => this.set_loading(!this.has_items()));
    });
  }
  raw_list_data(): Items | undefined {
    return this._raw_list_data_watcher?.get();
  }
  private has_items(): boolean {
    const [error, is_ready] = this._raw_list_data_watcher?.get_current_status_array() ?? [];
    return !error && !!is_ready;
  }

  set_loading(value: boolean): void {
    if (this.instance.destroy_started()) return;
    this.instance.state('loading', value);
    if (value) this.finished_loading_switch.turn_off();
    else this.finished_loading_switch.turn_on();
  }
  add_spinner(): void {
    if (!this.instance.is_visible(true)) this.remove_spinner();
    else this.spinner ??= spinner(this.instance);
  }
  remove_spinner(): void {
    this.spinner?.();
    this.spinner = null;
  }
}
