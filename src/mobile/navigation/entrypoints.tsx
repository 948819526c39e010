import { StyleSheet, Text, View } from 'react-native';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';

interface EntryProps {
  initialView: string;
  initialData?: Record<string, unknown>;
}

/** Views are not drawn yet: the first one is named. */
export function NoTabEntrypoint({ initialView }: EntryProps) {
  return (
    <View style={styles.view}>
      <Text style={styles.name}>{or_throw().app().page(initialView)?.name()}</Text>
      <Text style={styles.note}>The app opens on this view. Its elements are not drawn yet.</Text>
    </View>
  );
}

export function TabEntrypoint({ tabBar: _, ...entry }: EntryProps & { tabBar: GenericElement }) {
  return <NoTabEntrypoint {...entry} />;
}

const styles = StyleSheet.create({
  view: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    padding: 32,
    backgroundColor: '#F6F4EF',
  },
  name: { color: '#22333B', fontSize: 34, fontWeight: '700' },
  note: { color: '#5C6B73', fontSize: 16, lineHeight: 24, textAlign: 'center' },
});
