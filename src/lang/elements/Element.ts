import type { EditorLib } from '@/editor/host';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { keep_issues } from '@/lang/issues_list';
import { create } from '@/lang/nodes';
import { type LibObject, or_throw } from '@/lib';
import { get_app_plugins, get_plugin } from '@/services/shared/plugin_getter';
import { autotop } from '@/u/shared/async/autorun';
import { is_edit_mode } from '@/u/shared/run_environment';
import { GenericElement } from './GenericElement';

type Report = (message: string, node?: AuthorValue) => void;

/** An ordinary element: any that is not the root of a tree. */
export class Element extends GenericElement {
  static override lang_constructor = 'Element';

  constructor(json: JSONNode, style_flag?: boolean, options?: { _type?: string }) {
    super(json, style_flag, options);
    if (is_edit_mode()) {
      this.maybe_register_issue_indexers();
      this.setup_autofixer();
    }
  }

  /** Directly on a page, view or reusable element. */
  is_top_level(): boolean {
    return this.json.path().split('.').length === 4;
  }
  override is_malformed(): boolean {
    return false;
  }
  is_api(): boolean {
    return false;
  }

  // For the editor.

  maybe_register_issue_indexers(): void {
    if (is_edit_mode() && !this.fake && this.is_top_level()) keep_issues(this, as_element);
  }

  /** Keeps the element in order for as long as the author looks at its page. */
  setup_autofixer(): void {
    if (!is_edit_mode() || this.fake || !this.E.autofix_issues) return;
    setTimeout(() => {
      const fixer = autotop(() => {
        const root = this.root();
        // The first time that it runs, it has yet to be given back.
        if (!root) setTimeout(() => fixer.destroy(), 0);
        else if (root.is_equal_to((or_throw() as LibObject & EditorLib).design_tab.get_root())) {
          this.E.autofix_issues?.(this);
        }
      });
    }, 0);
  }

  override check_for_errors(report: Report, flag?: boolean, skip_children = false) {
    if (this.E.check_for_errors?.(this, report, flag) === true) return undefined;
    const checked = super.check_for_errors(report)?.children ?? [];
    const { is_plugin, service } = this.E;
    if (is_plugin && !get_app_plugins().some((plugin: AuthorValue) => plugin?.name === service)) {
      const plugin = get_plugin(service ?? null)?.display() ?? service;
      report(
        `${this.display()} - You're using this element but haven't installed the plugin ${plugin}`,
      );
    }
    const elements = skip_children ? [] : this.elements().to_array();
    for (const element of elements) (element as Element).maybe_register_issue_indexers?.();
    return { children: [...this.events(), ...this.states(), ...checked, ...elements] };
  }
}

const as_element = (json: JSONNode) => create('Element', json);
