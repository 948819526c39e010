/*
 * Builds a CSV text from a list of things on the client, offers it as a download and returns the
 * text as the step's result. It names no server method.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { OwnerError } from '@/u/shared/errors';
import { csv_to_downloadable_file } from '@/u/shared/k_string/csv';
import { csv_of } from '../utilities/csv_export';

/** Offers a list of things as a file, where files can be downloaded. */
export const DownloadDataAsCSV: ActionDefinition = {
  field_names: {
    data_type: {},
    data_source: {},
    file_name: { default: 'data_export.csv' },
    date_formatting: { default: 'spreadsheet_compatible' },
    custom_format: { default: 'ddd, m/dd/yy, mmmm (mmm) dS, yyyy, h:MM tt, HH:MM:ss.L' },
    separator: { default: 'comma' },
    show_labels: { default: true },
    use_quotes: { default: true },
    use_caption_labels: { default: false },
    hide_some_fields: { optional: true },
  },
  not_api: true,
  data_to_refresh: null,
  run(_action, properties, _context, callback) {
    if (!properties.data_type) {
      callback(null, 'Must set a type of thing');
      return;
    }
    csv_of(properties).callback((error, csv) => {
      // Only undefined counts as missing, so an export without content is still offered.
      if (error || csv === undefined) {
        // The cause goes to the log, while the workflow gets a general message in its place.
        log(error);
        callback(new OwnerError('Error exporting data... please try again in a bit'));
        return;
      }
      csv_to_downloadable_file(properties.file_name, csv);
      callback(null, csv);
    });
  },
};
