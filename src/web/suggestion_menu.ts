/*
 * Offers suggestions under a text field while somebody types. Each input asks the owner for texts,
 * and an answer that still fits what was typed fills the list and the hint; keys, clicks and the
 * loss of focus then move in it, choose from it or close it. The typed query is kept apart from
 * the field's value, which changes while the cursor moves through the list. The owner takes part
 * through the options alone, and must call destroy when the field goes.
 */
import $ from 'jquery';
import { is_composing } from '@/u/client/dom';
import { LUID } from '@/u/shared/ids';
import { follow_element } from './floating_list';
import type { WebElementInstance } from './instance/WebElementInstance';
import './suggestion_menu.css';

interface Options {
  /** Answers with texts, now or later. */
  ask(query: string, answer: (texts: readonly string[]) => void): void;
  /** Shows how the text may go on, while this holds. */
  hint?: JQuery<HTMLInputElement>;
  has_hint(): boolean;
  /** Whether who goes on to the next field has meant what the hint shows. */
  takes_hint(): boolean;
  choose(text: string): void;
  /**
   * Comes with each answer that has texts, also while the list is open already.
   */
  on_open(menu: JQuery): void;
  on_close(): void;
}

const SHORTEST_QUERY = 2;

/** A list below a text field that offers what its user may mean. It stands at the end of the page. */
export class SuggestionMenu {
  private readonly instance: WebElementInstance;
  private readonly field: HTMLInputElement;
  private readonly options: Options;
  readonly menu = $('<div class="tt-dropdown-menu" role="listbox">').attr('id', LUID()).hide();
  /**
   * In the order of the entries in the menu, so that an entry's index finds its text.
   */
  private texts: readonly string[] = [];
  /**
   * At -1 no entry is marked, and the field holds what was typed.
   */
  private cursor = -1;
  private query = '';
  /** What the hint goes on to, as it is written. */
  private hinted: string | undefined = undefined;
  /**
   * Set while the list is open, and what is_open goes by.
   */
  private stop_following: (() => void) | undefined = undefined;

  constructor(instance: WebElementInstance, field: HTMLInputElement, options: Options) {
    this.instance = instance;
    this.field = field;
    this.options = options;
    this.menu.appendTo(document.body);
    $(field).attr({
      role: 'combobox',
      autocomplete: 'off',
      'aria-autocomplete': 'list',
      'aria-expanded': 'false',
      'aria-controls': this.menu.attr('id') ?? null,
    });
    field.addEventListener('input', () => this.ask());
    field.addEventListener('keydown', (event) => this.press(event));
    field.addEventListener('blur', () => this.close());
    // A press in the list leaves the focus in the field.
    this.menu.on('mousedown', (event) => event.preventDefault());
    this.menu.on('click', '.tt-suggestion', (event) => {
      event.stopPropagation();
      this.choose($(event.currentTarget).index());
    });
  }

  get is_open(): boolean {
    return !!this.stop_following;
  }

  private ask(): void {
    const query = this.field.value;
    this.query = query;
    this.show_hint(undefined);
    if (query.length < SHORTEST_QUERY) {
      this.show([]);
      return;
    }
    // The answer may come late, so it is compared with the newest query. Closing empties that
    // query, which keeps an answer on its way from opening the list again.
    this.options.ask(query, (texts) => {
      // Somebody has typed on, or left.
      if (this.query === query && this.field === document.activeElement) this.show(texts);
    });
  }

  private show(texts: readonly string[]): void {
    this.texts = texts;
    this.cursor = -1;
    this.menu.empty().append(texts.map((text) => this.entry_of(text)));
    if (!texts.length) {
      this.hide();
      return;
    }
    const [node] = this.menu.show();
    // Further answers while the list is open keep the following that has begun.
    if (node) this.stop_following ??= follow_element(this.instance, node);
    this.field.setAttribute('aria-expanded', 'true');
    this.options.on_open(this.menu);
    this.show_hint(texts[0]);
  }

  /** What was typed stands out. */
  private entry_of(text: string): JQuery {
    // For "yo" in "New York" the match starts at 4 and ends at 6, so "Yo" stands out in the
    // letters of the suggestion. The parts are put in as text, so markup in them isn't read as
    // such.
    const query = this.query.trim();
    const at = text.toLowerCase().indexOf(query.toLowerCase());
    const words = $('<p>');
    if (at < 0) words.text(text);
    else {
      const end = at + query.length;
      const match = $('<strong class="tt-highlight">').text(text.slice(at, end));
      words.append(document.createTextNode(text.slice(0, at)), match);
      words.append(document.createTextNode(text.slice(end)));
    }
    return $('<div class="tt-suggestion" role="option">').append(words);
  }

  /**
   * With "pAr" typed and "Paris" offered, the hint reads "pAris", to agree with the letters in the
   * field, while the hinted text stays "Paris". Called without a text, it clears both.
   */
  private show_hint(text?: string): void {
    const { value } = this.field;
    const goes_on = !!text?.toLowerCase().startsWith(value.toLowerCase());
    this.hinted = goes_on && this.options.has_hint() ? text : undefined;
    this.options.hint?.val(this.hinted ? value + this.hinted.slice(value.length) : '');
  }

  private press(event: KeyboardEvent): void {
    if (!this.is_open || is_composing(event)) return;
    const { key } = event;
    const { value, selectionStart } = this.field;
    if (key === 'ArrowDown' || key === 'ArrowUp') {
      event.preventDefault();
      this.move(key === 'ArrowDown' ? 1 : -1);
    } else if (key === 'Enter' && this.cursor >= 0) this.choose(this.cursor);
    else if (key === 'Escape') this.close();
    else if (
      (key === 'ArrowRight' && selectionStart === value.length) ||
      (key === 'Tab' && !event.shiftKey && this.options.takes_hint())
    ) {
      // The key keeps its usual effect: Tab still goes on to the next field, and the blur closes
      // the list.
      if (this.hinted) this.field.value = this.hinted;
    }
  }

  private move(steps: number): void {
    // Three texts make four places. Down from the last, (2 + 1 + 1 + 4) % 4 - 1 gives -1, the
    // typed text; up from there, (-1 + 1 - 1 + 4) % 4 - 1 gives 2.
    const places = this.texts.length + 1;
    // Between the last and the first stands what was typed.
    this.cursor = ((this.cursor + 1 + steps + places) % places) - 1;
    this.menu.children().each((index, entry) => {
      $(entry).toggleClass('tt-cursor', index === this.cursor);
    });
    // Setting the value from code fires no input event, so moving asks for nothing new and the
    // list stays.
    this.field.value = this.texts[this.cursor] ?? this.query;
    this.show_hint(undefined);
  }

  private choose(index: number): void {
    const text = this.texts[index];
    if (text === undefined) return;
    this.field.value = text;
    // The field has its new value by the time the owner hears of the choice, and the list closes
    // after that.
    this.options.choose(text);
    this.close();
  }

  private hide(): void {
    this.stop_following?.();
    this.stop_following = undefined;
    this.menu.hide();
    this.field.setAttribute('aria-expanded', 'false');
  }

  /**
   * The query and hint are cleared even when no list is open, as an answer may still be awaited.
   */
  close(): void {
    this.query = '';
    this.show_hint(undefined);
    if (!this.is_open) return;
    this.hide();
    this.options.on_close();
  }

  /**
   * The menu hangs on the body, so it wouldn't go away together with the field.
   */
  destroy(): void {
    this.stop_following?.();
    this.menu.remove();
  }
}
