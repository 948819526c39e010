import { Text, View } from 'react-native';
import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';

interface EntryProps {
  initialView: string;
  initialData?: Record<string, unknown>;
}

/** Views are not drawn yet: the first one is named. */
export function NoTabEntrypoint({ initialView }: EntryProps) {
  return (
    <View style={{ flex: 1, alignItems: 'center', justifyContent: 'center' }}>
      <Text>{appquery.page(initialView)?.name()}</Text>
    </View>
  );
}

export function TabEntrypoint({ tabBar: _, ...entry }: EntryProps & { tabBar: GenericElement }) {
  return <NoTabEntrypoint {...entry} />;
}
