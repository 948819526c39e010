/*
 * Draws the cells of a list, with header and footer elements around them, in a FlashList. useItems
 * finds the groupings, reads as many items of each as the loading state allows and arranges them
 * into one flat array; reaching the end asks that state for more. useOffset keeps the scroll
 * position in the same state, which loading_of finds by instance, so it outlasts a change of the
 * instance shown. Scrolling on commits is done here by hand, and the library's own upkeep of the
 * position is switched off.
 */
import { BottomSheetScrollView } from '@gorhom/bottom-sheet';
import { FlashList, type FlashListRef, type ListRenderItem } from '@shopify/flash-list';
import {
  type ComponentType,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { NativeScrollEvent, NativeSyntheticEvent, ScrollViewProps } from 'react-native';
import { getAppBar } from '@/core/core_elements/shared/app_bar_utils';
import { is_sheet } from '@/core/core_elements/shared/sheets';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { useScrollAnchor } from '@/platform/scroll_anchor';
import { useWatcher } from '../hooks/watchers';
import { NativeElement } from '../NativeElement';
import type { Style } from '../styles/rules';
import { moved_by, READS_FROM } from './kept_place';
import { ListSizingContext } from './ListSizingContext';
import { arrange, draw_key, getRepeatingType, initialize, useSettled } from './list_cells';
import { loading_of } from './list_loading';
import { find_groupings, type Grouping, type LoadedItems, read_items } from './list_sections';
import { has_swipe_actions, SwipeableElementWrapper } from './SwipeableElementWrapper';

export interface Neighbours {
  leadingItem: ElementInstance;
  trailingItem: ElementInstance;
}

interface Props {
  instance: ElementInstance;
  isHorizontal: boolean;
  ItemSeparatorComponent?: ComponentType<Neighbours>;
  contentContainerStyle?: Style;
}

const no_groupings: Grouping[] = [];
const none_loaded: LoadedItems[] = [];
/**
 * One object for all draws, so a list without a content style doesn't get a new prop each time.
 */
const no_style: Style = {};
const fills_row: Style = { flexGrow: 1, flexShrink: 1 };

/** The cells of a list, of which only those near the screen are drawn, between its other elements. */
export function ListElement({
  instance,
  isHorizontal,
  ItemSeparatorComponent,
  contentContainerStyle = no_style,
}: Props) {
  // Runs in each draw, ahead of the hooks that read the instance's state, and so has to bear being
  // repeated.
  initialize(instance);
  const sizing = useContext(ListSizingContext);
  const is_reversed =
    useWatcher(() => evaluate_property(instance, 'reverse_scroll') === true, [instance]) ?? false;
  const { items, loaded, reach_end } = useItems(instance, is_reversed);
  const has_app_bar = !!getAppBar(instance.root_instance().element);
  const parent = instance.parent();
  const list = (
    <FlashList
      {...useOffset(instance, loaded, isHorizontal)}
      data={items}
      renderItem={isHorizontal ? draw_item : draw_row}
      keyExtractor={draw_key}
      // Else a list whose items move scrolls by itself.
      maintainVisibleContentPosition={scrolls_never_by_itself}
      getItemType={type_of}
      nestedScrollEnabled
      onEndReachedThreshold={1}
      onEndReached={reach_end}
      ItemSeparatorComponent={ItemSeparatorComponent}
      horizontal={isHorizontal}
      // Else a phone makes the strip as long as its items, with nothing left to scroll.
      style={isHorizontal ? fills_row : undefined}
      showsHorizontalScrollIndicator={false}
      contentContainerStyle={contentContainerStyle}
      contentInsetAdjustmentBehavior={has_app_bar && !is_reversed ? 'automatic' : 'never'}
      renderScrollComponent={parent && is_sheet(parent.element) ? sheet_scroller() : undefined}
      inverted={is_reversed}
      {...sizing}
    />
  );
  // The sizing is meant for this list alone. Without the reset, a list inside one of its cells
  // would take it over as well.
  return sizing ? <ListSizingContext value={undefined}>{list}</ListSizingContext> : list;
}

/** Moves the sheet where the list can't be scrolled further. */
const sheet_scroller = () => BottomSheetScrollView as ComponentType<ScrollViewProps>;

const scrolls_never_by_itself = { disabled: true };

/** Cells of one draw, until the screen is full: with the library's two, a list of low rows takes seven draws. */
const fills_screen_soon = { initialDrawBatchSize: 6 };

/**
 * Serves as the recycling type and as the key of a cell. A recycled cell is thus given items of
 * its own kind, and where the kind does differ, the key makes React build the cell anew.
 */
const type_of = (item: ElementInstance): string => item.element.ssr_key();

const draw_item: ListRenderItem<ElementInstance> = ({ item }) => (
  <NativeElement key={type_of(item)} instance={item} />
);

/** Only rows are swiped aside, and only where something lies behind them. */
const draw_row: typeof draw_item = (info) => {
  const { item } = info;
  return getRepeatingType(item) === 'VerticalListItem' && has_swipe_actions(item.element) ? (
    <SwipeableElementWrapper key={type_of(item)} instance={item}>
      {draw_item(info)}
    </SwipeableElementWrapper>
  ) : (
    draw_item(info)
  );
};

/**
 * A list in a row of another may be given another row: each is scrolled as far as it was. For another
 * user it begins at its top.
 */
function useOffset(
  instance: ElementInstance,
  loaded: (LoadedItems | undefined)[] | undefined,
  is_horizontal: boolean,
) {
  // The three refs outlive a change of instance, while `loading` belongs to the instance of the
  // present draw.
  const ref = useRef<FlashListRef<ElementInstance>>(null);
  const loading = loading_of(instance);
  // The loading state whose rows are on the screen. It changes only on commit, so scroll events
  // are credited to the list that was really shown.
  const shown = useRef(loading);
  const restore = () => {
    ref.current?.scrollToOffset({ offset: loading.offset, animated: false });
  };
  useLayoutEffect(() => {
    // Equal on the first mount, so nothing happens then; onLoad restores the offset in that case,
    // once the list can be scrolled.
    if (shown.current !== loading) restore();
    shown.current = loading;
  }, [loading]);
  const query = useWatcher(() => instance.state('list_data')?.dehydrate?.(), [instance]);
  // Stands after the effect that restores the offset, so where both apply in one commit the list
  // ends at its top. As long as the first grouping hasn't loaded, nothing is judged and the offset
  // stays.
  useLayoutEffect(() => {
    const [first] = loaded ?? none_loaded;
    if (!first || !loading.beginning.is_another(query, first.children)) return;
    loading.offset = 0;
    restore();
  }, [loaded]);

  const { props, scroll_by } = useScrollAnchor(is_horizontal);
  const seen = useRef<ReturnType<typeof rows_in_sight>>([]);
  return {
    ...props,
    overrideProps: { ...fills_screen_soon, ...props.overrideProps },
    ref,
    onCommitLayoutEffect() {
      const list = ref.current;
      if (!list) return;
      // Compares the rows last seen, and their places then, with where the present data puts them,
      // and scrolls by the difference. This is done only beyond READS_FROM, so near its beginning
      // the list stays put and new rows come into view.
      const distance = moved_by(seen.current, list.props.data ?? [], place_in(list));
      if (distance && shown.current.offset > READS_FROM) scroll_by(list, distance);
      // Has to come after the comparison; recorded earlier, the rows would be compared with
      // themselves and no movement would be found.
      seen.current = rows_in_sight(list);
    },
    onLoad: () => loading.offset && restore(),
    onScroll({ nativeEvent: { contentOffset } }: NativeSyntheticEvent<NativeScrollEvent>) {
      // A list moves along one axis and the other stays 0, so the larger value is the offset: x 0
      // and y 340 give 340. Pulled beyond its beginning, to y -20, it counts as 0.
      shown.current.offset = Math.max(contentOffset.x, contentOffset.y);
    },
  };
}

type List = FlashListRef<ElementInstance>;

/**
 * Gives undefined for a row that has no layout yet.
 */
const place_in = (list: List) => (index: number) =>
  list.getLayout(index)?.[list.props.horizontal ? 'x' : 'y'];

/** And the one after them. */
function rows_in_sight(list: List) {
  // With rows 3 to 6 visible, the slice runs from 3 up to but not including 8, so rows 3 to 7 are
  // recorded. A start of -1, when nothing is visible, is raised to 0, as slice would otherwise
  // count from the end.
  const { startIndex, endIndex } = list.computeVisibleIndices();
  const place_of = place_in(list);
  return (list.props.data ?? [])
    .slice(Math.max(0, startIndex), endIndex + 2)
    .map((item, at) => ({ item, place: place_of(Math.max(0, startIndex) + at) ?? 0 }));
}

function useItems(instance: ElementInstance, is_reversed: boolean) {
  const loading = loading_of(instance);
  // Listed as a dependency of the watcher below, so that new counts make the items be read again.
  const { counts } = loading;
  const groupings = useWatcher(() => find_groupings(instance), [instance]);
  const loaded = useWatcher(
    () =>
      (groupings ?? no_groupings).map((grouping) =>
        read_items(grouping, loading.count_of(grouping)),
      ),
    [instance, groupings, counts],
    { recyclingKey: instance },
  );

  const { items, settle } = useMemo(() => {
    const around: ElementInstance[][] = [
      instance.state('header_elements'),
      instance.state('footer_elements'),
    ];
    // An inverted list draws its first item at the bottom, so the footer has to lead the data to
    // appear there. Reversing touches only the array made here. The defaults cover elements that
    // the state doesn't have.
    const [before = [], after = []] = is_reversed ? around.reverse() : around;
    const { cells, settle } = arrange(instance, groupings ?? no_groupings, loaded ?? none_loaded);
    return { items: [...before, ...cells, ...after], settle };
  }, [instance, groupings, loaded, is_reversed]);

  // A new object is never equal to the last one, so each call brings a new draw.
  const [, redraw] = useState({});
  // Whatever attach returns is handed to React as the cleanup of this effect.
  useEffect(() => loading.attach(() => redraw({})), [loading]);
  useSettled(settle, () => redraw({}));
  useEffect(() => {
    if (groupings && loaded) loading.follow(groupings, loaded);
  }, [loading, groupings, loaded]);
  useEffect(() => instance.mark_children_drawn(), [instance]);
  // Does nothing until both groupings and items are there, so an end reached by a still empty list
  // asks for no more.
  const reach_end = () => groupings && loaded && loading.reach_end(groupings, loaded);
  return { items, loaded, reach_end };
}
