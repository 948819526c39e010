import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';

const SHOWN = 'overridden_list_data';
const IS_SHOWN = 'datasource_changed_by_workflow_action';

/** The data of a list that shows all of them: its own, until a workflow displays another list. */
export class RepeatingGroupLayoutStyle {
  readonly instance: ElementInstance;
  data_source: () => AuthorValue = () => null;

  constructor({ instance }: { instance: ElementInstance }) {
    this.instance = instance;
  }

  do_register(): void {
    const { instance } = this;
    instance.state('list_data', () =>
      instance.state(IS_SHOWN) ? instance.state(SHOWN) : (this.data_source() ?? null),
    );
    instance.on_message('set_list_data', this.write_data);
    instance.on_message('clear_list', this.clear);
  }
  destroy(): void {
    this.instance.off_message('set_list_data', this.write_data);
    this.instance.off_message('clear_list', this.clear);
  }

  /** For computations that measure the element, which run again when its size changes. */
  register_resize(): void {
    this.instance.current_width();
    this.instance.current_height();
  }

  /** Shows a list in place of the own one. */
  readonly write_data = (list?: AuthorValue): void => {
    this.instance.state(SHOWN, list ?? null);
    this.instance.state(IS_SHOWN, true);
  };
  private readonly clear = (): void => {
    this.instance.state(IS_SHOWN, false);
  };
}
