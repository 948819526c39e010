import { appquery } from '@/lang/appquery';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { ComponentProperty } from './properties';

/** An element's id as the editor's canvas writes it. */
export const id_in_editor = (id: string): string => id.replace(/[^a-z\d]/gi, '_');

/** The id attribute of every component. Where an app runs, its author may have given one. */
export const id_property = new ComponentProperty<string>(
  (instance) => {
    // One that was just deleted has none.
    if (instance.edit_mode()) return id_in_editor(instance.element_id() ?? '');
    if (!instance.run_mode() || !appquery.has_advanced_feature_enabled('expose_id_option')) {
      return undefined;
    }
    return evaluate_property(instance, 'unique_id');
  },
  { noWaitVisible: true },
);
