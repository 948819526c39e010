/*
 * Turns an app bar element into options for the native stack's header, and draws nothing where it
 * stands. The look from get_header gives the title, colours and border, while the children are
 * sorted once per instance into leading and trailing buttons. A layout effect joins both and hands
 * them to the navigator, which then calls the functions from parts to draw the buttons. Further
 * effects report the children as drawn and the header's size.
 */
import { HeaderBackButton, HeaderHeightContext } from '@react-navigation/elements';
import { useNavigation } from '@react-navigation/native';
import type {
  NativeStackHeaderBackProps,
  NativeStackNavigationOptions,
  NativeStackNavigationProp,
} from '@react-navigation/native-stack';
import { useContext, useLayoutEffect, useMemo } from 'react';
import { Platform, StyleSheet, View } from 'react-native';
import { orders_by_layout } from '@/core/child_order';
import type { ElementInstance } from '@/core/element_instance';
import { own } from '@/u/shared/k_object';
import { handleColor } from '../handleColor';
import { useLook } from '../hooks/look';
import { useScreenDimensions } from '../hooks/screen';
import { NativeElement } from '../NativeElement';
import type { NativeComponent } from '../nativeComponentRegistry';
import { tell_size } from '../styles/measured';
import { read, type Style } from '../styles/rules';

type Navigation = NativeStackNavigationProp<Record<string, object | undefined>>;

const is_browser = Platform.OS === 'web';

/** Draws nothing in its place: it tells the screen of the view what to have as its header. */
export const AppBarElement: NativeComponent = ({ instance }) => {
  const navigation = useNavigation<Navigation>();
  const look = useLook(instance, get_header);
  const buttons = useMemo(() => buttons_of(instance), [instance]);

  // Options go to the navigator in an effect, since a component must not change another one's
  // state while it renders. Without a look nothing is set.
  useLayoutEffect(() => {
    if (look) navigation.setOptions({ ...look.options, ...parts(buttons, look.has_way_back) });
  }, [navigation, look, buttons]);
  // The header draws the buttons and this component returns null, so nothing below it could report
  // them.
  useLayoutEffect(() => instance.mark_children_drawn(), [instance]);

  const { width } = useScreenDimensions();
  // Outside of a screen with a header the context has no value, and the height counts as 0.
  const height = useContext(HeaderHeightContext) ?? 0;
  // There is no view here to measure, so the size told is the screen's width by the header's
  // height.
  useLayoutEffect(() => tell_size(instance, width, height), [instance, width, height]);
  return null;
};
AppBarElement.looks = [get_header];

interface Header {
  options: NativeStackNavigationOptions;
  /**
   * Kept beside the options because parts needs it too: in a browser it decides whether headerLeft
   * has to replace the stack's own button.
   */
  has_way_back: boolean;
}

/** An option that was set once stays where it isn't named again. */
function get_header(instance: ElementInstance): Header {
  // Only a missing value falls back to true; a false that was set stays false.
  const has_way_back = read(instance, 'show_back_button') ?? true;
  const has_border = read(instance, 'show_bottom_border') ?? true;
  const options: NativeStackNavigationOptions = {
    headerShown: true,
    headerTransparent: true,
    title: read(instance, 'title') ?? '',
    headerLargeTitleEnabled: read(instance, 'title_style_ios') === 'large',
    headerTitleAlign: read(instance, 'title_style_android') ?? 'left',
    headerTitleStyle: { color: handleColor(read(instance, 'title_color')) },
    headerShadowVisible: has_border,
    headerBackVisible: has_way_back,
  };
  if (read(instance, 'override_back_label')) {
    options.headerBackTitle = read(instance, 'back_label') ?? '';
  }
  const style: Style = {};
  if (read(instance, 'background_style') === 'bgcolor') {
    style.backgroundColor = handleColor(read(instance, 'bgcolor'));
  }
  // There a header that content may pass under loses its border.
  if (is_browser) Object.assign(style, has_border ? browser_border : no_border);
  // In a browser the style has at least a border width by now, so it can be empty only on phones.
  if (Object.keys(style).length) options.headerStyle = style as typeof options.headerStyle;
  return { options, has_way_back };
}

const browser_border: Style = { borderBottomWidth: 1, borderBottomColor: 'rgba(0, 0, 0, 0.15)' };
const no_border: Style = { borderBottomWidth: 0 };

type Buttons = Record<'leading' | 'trailing', ElementInstance[]>;

function buttons_of(instance: ElementInstance): Buttons {
  const order = own(orders_by_layout, instance.element.container_layout() ?? '');
  // Sorts a copy, since sort works in place and would reorder the instance's own children.
  const all = [...instance.children].sort(order);
  const of_type = (type: string) =>
    all.filter((button) => button.get_static_property('app_bar_button_type') === type);
  return { leading: of_type('leading'), trailing: of_type('trailing') };
}

/**
 * On phones the way back stands beside the leading part, and is hidden by an option. In a browser the
 * leading part takes its place, and nothing else hides it.
 */
function parts(
  { leading, trailing }: Buttons,
  has_way_back: boolean,
): Pick<NativeStackNavigationOptions, 'headerLeft' | 'headerRight'> {
  // In a browser with no leading buttons and no way back, an empty view takes the place of the
  // stack's button. With a way back, headerLeft stays undefined and that button remains.
  const has_left = leading.length > 0 || (is_browser && !has_way_back);
  // Both keys are named even when undefined: setOptions merges, and buttons set earlier would
  // otherwise stay.
  return {
    headerLeft: has_left
      ? (back) => (
          <View style={styles.leading}>
            {is_browser && has_way_back && <WayBack {...back} />}
            {draw(leading)}
          </View>
        )
      : undefined,
    headerRight: trailing.length
      ? () => <View style={styles.trailing}>{draw(trailing)}</View>
      : undefined,
  };
}

const draw = (buttons: ElementInstance[]) =>
  buttons.map((button) => <NativeElement key={button.element_id()} instance={button} />);

/**
 * On the first screen of a stack there is nothing to go back to, and only the leading buttons
 * show.
 */
function WayBack({ canGoBack, ...props }: NativeStackHeaderBackProps) {
  const navigation = useNavigation();
  return canGoBack ? <HeaderBackButton {...props} onPress={navigation.goBack} /> : null;
}

const row = {
  gap: 8,
  padding: 8,
  flexGrow: 0,
  width: 'auto',
  flexShrink: 1,
  flexWrap: 'wrap',
} as const;
/**
 * As the trailing row is reversed, its first button stands outermost and the later ones follow
 * inwards.
 */
const styles = StyleSheet.create({
  leading: { ...row, flexDirection: 'row' },
  trailing: { ...row, flexDirection: 'row-reverse' },
});
