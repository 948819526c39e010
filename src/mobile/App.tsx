import { Text, View } from 'react-native';

/** What ships with an app, is stored on the device, or comes over the air: one shape for all. */
export interface AppData {
  appjson: { _id: string; app_version: string; appname?: string; [member: string]: unknown };
  base_url: string;
}

/** Tells which of two app data is newer. */
export interface Metadata {
  /** Milliseconds, also as text. */
  timestamp: number | string;
  [field: string]: unknown;
}

/** The start-up properties that the native host hands over. */
export interface StartProperties {
  originallyBundledAppData?: AppData;
  originallyBundledMetadata?: Metadata;
  runtimeVersion?: string;
  extraBundle?: string;
}

export function App({ originallyBundledAppData }: StartProperties) {
  return (
    <View style={{ flex: 1, alignItems: 'center', justifyContent: 'center' }}>
      <Text>{originallyBundledAppData?.appjson._id}</Text>
    </View>
  );
}
