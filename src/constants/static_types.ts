/**
 * Supplies the built-in device type as plain data: fields by key, each with a caption and the type
 * of its value, and permissions by role. The one role, everyone, has search_for on but view_all
 * off, and its view_fields leave out push_notification_token.
 */
interface Definition {
  display: string;
  fields: Record<string, { display: string; value: string }>;
  /**
   * Values are unknown because plain flags stand beside maps such as view_fields, keyed by index.
   */
  privacy_role: Record<string, { permissions: Record<string, unknown> }>;
}

/** The data types that every app with a mobile app has, by their names. No app defines them. */
export const STATIC_TYPE_DEFINITIONS: Record<string, Definition> = {
  device: {
    display: 'Device',
    fields: {
      device_type: { display: 'Type', value: 'text' },
      push_notification_token: { display: 'Push notification token', value: 'text' },
      current_user: { display: 'Current user', value: 'user' },
    },
    privacy_role: {
      everyone: {
        permissions: {
          view_all: false,
          view_attachments: false,
          search_for: true,
          modify_api: false,
          delete_api: false,
          create_api: false,
          auto_binding: false,
          view_fields: { 0: 'current_user', 1: 'device_type' },
          binding_fields: {},
        },
      },
    },
  },
};
