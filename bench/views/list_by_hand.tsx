/** The list of the comparison as somebody would write it, with the component that the runtime uses. */
import 'expo';
import { FlashList } from '@shopify/flash-list';
import { AppRegistry, type RootTag, StyleSheet, Text, View } from 'react-native';

/**
 * `list` takes all the height that its parent gives, as FlashList needs a bounded height to tell
 * which rows are in sight.
 */
const styles = StyleSheet.create({
  list: { flex: 1 },
  row: { paddingVertical: 12, paddingHorizontal: 16 },
  title: { fontSize: 16, lineHeight: 22 },
  author: { fontSize: 13, lineHeight: 18 },
  line: { height: StyleSheet.hairlineWidth, marginLeft: 16, backgroundColor: '#969696' },
});

interface Book {
  title: string;
  author: string;
}
/**
 * Made once when the module loads. The padding keeps all titles equally long: 100 gives "Book
 * 00100" by "Author 3", as 100 % 97 is 3.
 */
const books = Array.from(
  { length: 10_000 },
  (_, at): Book => ({
    title: `Book ${String(at).padStart(5, '0')}`,
    author: `Author ${at % 97}`,
  }),
);

/**
 * FlashList reuses a row for another book when it scrolls. The row keeps no state, so all it shows
 * follows from `item`.
 */
const Row = ({ item }: { item: Book }) => (
  <View style={styles.row}>
    <View>
      <Text style={styles.title}>{item.title}</Text>
    </View>
    <View>
      <Text style={styles.author}>{item.author}</Text>
    </View>
  </View>
);
/**
 * FlashList puts it between rows, so none follows the last book.
 */
const Line = () => <View style={styles.line} />;

const App = () => (
  <View style={styles.list}>
    <FlashList data={books} renderItem={Row} ItemSeparatorComponent={Line} />
  </View>
);

AppRegistry.registerComponent('main', () => App);
const rootTag = document.getElementById('root') as unknown as RootTag;
AppRegistry.runApplication('main', { rootTag, initialProps: {} });
