/*
 * Leaves the deletion of an uploaded file to the server and passes its outcome on.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

export const DeleteUploadedFile: ActionDefinition = {
  field_names: { url_to_delete: {} },
  server_method: 'delete_upload_file',
  run: take_server_outcome,
};
