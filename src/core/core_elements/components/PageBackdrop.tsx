/** @jsxImportSource solid-js */
import {
  type Accessor,
  createEffect,
  createSignal,
  type JSX,
  Match,
  onCleanup,
  onMount,
  Switch,
} from 'solid-js';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_on_mobile_or_tablet } from '@/u/client/device';
import { generate_css_gradient_color } from '@/u/shared/colors';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { described_gradient } from '@/web/looks/backgrounds';
import { quoted } from '@/web/looks/style';
import { download_image, downloaded_images } from '@/web/pictures';
import { get_backdrop_names } from '../shared/backdrop';
import { optimize_image } from '../shared/image_utils';
import { BodyPortal } from './BodyPortal';
import type { StyleRecord } from './css_text';
import { ComponentProperty, ComponentStyle } from './properties';

/*
 * What lies behind all that a page holds: a colour, a gradient, a picture or a film. A film fills the
 * window, and a picture may go slower than the page: both then have a box of their own behind it.
 */

/** The settings, by the names that every background has. */
export type Backdrop = Record<string, AuthorValue>;

/**
 * The prefix is only in the element's own property names: what is evaluated as backdrop_bgcolor is
 * kept as bgcolor, and all the functions below ask for the bare name.
 */
export function read_backdrop(instance: ElementInstance): Backdrop {
  const settings = get_backdrop_names().map((name) => [
    name,
    evaluate_property(instance, `backdrop_${name}`),
  ]);
  // In the editor nothing moves.
  const fixed = instance.run_mode() ? {} : { image_paralax: false };
  // Spread last, so that outside run mode false takes the place of the image_paralax that was just
  // evaluated.
  return { ...Object.fromEntries(settings), ...fixed };
}

export const backdropBackgroundData = new ComponentProperty<Backdrop>(read_backdrop, {
  fallback: {},
});

/** Whether the picture is repeated down and across. */
export function createRepeatKey(down: unknown, across: unknown): string {
  // Down is the y axis: down without across gives repeat-y, and neither of them gives no-repeat.
  if (down && across) return 'repeat';
  if (down) return 'repeat-y';
  return across ? 'repeat-x' : 'no-repeat';
}

/**
 * Gives all but the picture itself, which createBackdropPicture adds once it has been downloaded.
 */
function around_picture(backdrop: Backdrop): StyleRecord {
  // A picture that goes slower lies in a box behind the page, and a colour on the page itself
  // would cover it.
  const color = backdrop.image_paralax ? '' : backdrop.background_color_if_empty_image;
  if (!backdrop.background_image) return { 'background-color': color };
  const covers = backdrop.background_size_cover || backdrop.crop_responsive;
  return {
    'background-color': color,
    'background-repeat': createRepeatKey(
      backdrop.repeat_background_vertical,
      backdrop.repeat_background_horizontal,
    ),
    'background-position': backdrop.center_background ? 'center top' : '',
    'background-size': covers ? 'cover' : '',
  };
}

/** Browsers have the oldest form that they know: in the newer ones an angle means something else. */
function gradient(backdrop: Backdrop): StyleRecord {
  const described = described_gradient(backdrop);
  const image = generate_css_gradient_color(described, true);
  // Only an image that starts with linear gets the prefixed forms, and any other has just its
  // plain one. The from colour ends the list, so a linear gradient gives six values and a radial
  // one gives two.
  const prefixes = image.startsWith('linear') ? ['-webkit-', '-moz-', '-o-', '-ms-', ''] : [''];
  return { background: [...prefixes.map((prefix) => prefix + image), described.from ?? ''] };
}

/**
 * Found by background_style. A film that plays has no entry, so the page gets no background of its
 * own and what lies behind it can be seen.
 */
const fills = new Map<unknown, (backdrop: Backdrop) => StyleRecord>([
  ['bgcolor', ({ bgcolor }) => ({ 'background-color': bgcolor })],
  ['none', () => ({ 'background-color': 'transparent' })],
  ['image', around_picture],
  ['gradient', gradient],
]);

export function backdrop_style(instance: ElementInstance): StyleRecord {
  const backdrop = read_backdrop(instance);
  // A film that isn't played, as in the editor or on a phone, leaves black under the fallback
  // picture that picture_of chooses.
  if (is_filmed(backdrop) && !shows_film(backdrop, instance)) {
    return { 'background-color': 'black', 'background-position': 'center top' };
  }
  return fills.get(backdrop.background_style)?.(backdrop) ?? {};
}

export const backdropStyling = new ComponentStyle(backdrop_style);

/**
 * In milliseconds: how long the page's size must stay the same before a newly cut picture is asked
 * for.
 */
const CROP_WAIT = 300;

interface Properties {
  instance: WebElementInstance;
  backdropBackgroundData: Backdrop;
}

/** The part of the page's style that waits: a picture shows once the browser has it. */
export function createBackdropPicture(props: Properties): Accessor<JSX.CSSProperties> {
  const { instance } = props;
  const [shown, show] = createSignal<string>();
  // The address that was asked for last. Downloads may end in another order than they began: if A
  // is asked for and then B, an A that comes in late no longer matches and is dropped.
  let wanted: string | undefined;
  const want = (address: string | undefined) => {
    wanted = address;
    // Only a missing address clears the picture at once. While a new one is on its way the former
    // stays on show, so the page doesn't go blank in between.
    if (!address) show(undefined);
    else download_image(address, instance, (found) => void (wanted === address && show(found)));
  };
  createEffect(() => {
    const backdrop = props.backdropBackgroundData;
    const source = picture_of(backdrop, instance);
    // A picture that moves apart is drawn by BehindPage, so the page must not show it as well. Of
    // the others, one that covers is asked for at the width of the node, and a cropped one follows
    // the page's size.
    if (!source || moves_apart(backdrop)) want(undefined);
    else if (backdrop.background_size_cover) want(optimize_image(source, width_of(instance)));
    else if (backdrop.crop_responsive) follow_cropped(instance, source, want);
    else want(optimize_image(source));
  });
  return () => {
    // Without a picture the record is empty, so spreading it into the page's style replaces
    // nothing there.
    const address = shown();
    return address ? { 'background-image': `url(${quoted(address)})` } : {};
  };
}

/**
 * Undefined as long as no node is drawn.
 */
const width_of = ({ drawn_node }: WebElementInstance) => drawn_node?.width();

const is_filmed = ({ background_style }: Backdrop) => background_style === 'video';

/**
 * Where this is false for a film, picture_of gives the fallback picture instead, so that a page
 * never has both.
 */
const shows_film = (backdrop: Backdrop, instance: ElementInstance): boolean =>
  is_filmed(backdrop) && instance.run_mode() && !is_on_mobile_or_tablet();

/**
 * The run mode needn't be asked for here: read_backdrop has already made image_paralax false
 * outside it.
 */
const moves_apart = ({ background_style, image_paralax }: Backdrop): boolean =>
  background_style === 'image' && !!image_paralax && !is_on_mobile_or_tablet();

/**
 * Undefined for colours and gradients, and for a film that plays.
 */
function picture_of(backdrop: Backdrop, instance: ElementInstance): string | undefined {
  if (backdrop.background_style === 'image') return backdrop.background_image;
  return is_filmed(backdrop) && !shows_film(backdrop, instance)
    ? backdrop.video_image_fallback
    : undefined;
}

/** The picture is cut to the page's size, anew once that has come to rest. */
function follow_cropped(
  instance: WebElementInstance,
  source: string,
  want: (address: string | undefined) => void,
): void {
  if (!instance.run_mode()) return;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let is_first = true;
  const following = instance.autorun(() => {
    const [width, height] = ['width', 'height'].map((name) => evaluate_property(instance, name));
    // Without a size there is nothing to cut to. The flag is_first stays true, so that the first
    // real size is still asked for without a wait.
    if (!width || !height) return;
    const address = optimize_image(source, width, height, { fit: 'crop' });
    // Each new size ends the wait of the one before: after changes at 0, 100 and 200 ms only the
    // last is asked for, at 500 ms.
    instance.clearTimeout(timer);
    // The first size must not wait, or the page would stand without its picture, and a picture
    // that is already downloaded costs nothing to change to.
    if (is_first || (address && downloaded_images[address])) want(address);
    else timer = instance.setTimeout(() => want(address), CROP_WAIT);
    is_first = false;
  });
  // Belongs to the effect in createBackdropPicture, which calls this function again when the
  // backdrop changes. Without the cleanup the former autorun and its timer would go on asking for
  // the old picture.
  onCleanup(() => {
    following.destroy();
    instance.clearTimeout(timer);
  });
}

/** What stands in a box of its own behind the page. */
export const BehindPage = (props: Properties): JSX.Element => (
  <Switch>
    <Match when={shows_film(props.backdropBackgroundData, props.instance)}>
      <BodyPortal>
        <Film {...props.backdropBackgroundData} />
      </BodyPortal>
    </Match>
    <Match
      when={
        moves_apart(props.backdropBackgroundData) && props.backdropBackgroundData.background_image
      }
    >
      {(source) => (
        <BodyPortal>
          <SlowPicture
            address={optimize_image(source(), width_of(props.instance))}
            speed={props.backdropBackgroundData.paralax_speed}
          />
        </BodyPortal>
      )}
    </Match>
  </Switch>
);

const VOLUME = 0.8;

function Film(props: Backdrop): JSX.Element {
  let film!: HTMLVideoElement;
  createEffect(() => {
    // The effect reads video_silence, so a change of it sets the sound and calls play again.
    film.muted = !!props.video_silence;
    film.volume = VOLUME;
    // Browsers play no sound to somebody who hasn't touched the page yet.
    film.play().catch(() => {
      // A film that was refused with its sound is tried once more without it. If that fails too it
      // stands still, and nothing is reported.
      film.muted = true;
      film.play().catch(() => {});
    });
  });
  return (
    <div id="big-video-wrap" class="kestro-behind-page" style={{ background: 'black' }}>
      <video ref={film} src={props.video_source} muted loop playsinline />
    </div>
  );
}

/** Of each pixel that the page goes, the picture goes a share. It is tall enough for the whole way. */
function SlowPicture(props: { address: string | undefined; speed: number }): JSX.Element {
  let picture!: HTMLImageElement;
  const move = () => {
    // With a window of 800, a page of 2800 and a speed of 0.5 the way is 2000 and the picture 1800
    // high. At the very bottom it has gone up by 1000, so its last 800 pixels just fill the
    // window.
    const way = document.documentElement.scrollHeight - innerHeight;
    picture.style.height = `${innerHeight + way * props.speed}px`;
    picture.style.transform = `translateY(${-scrollY * props.speed}px)`;
  };
  onMount(() => {
    const life = new AbortController();
    // The one signal takes both listeners away when the component ends. They are passive, so the
    // browser need not wait for move before it scrolls.
    for (const event of ['scroll', 'resize']) {
      addEventListener(event, move, { passive: true, signal: life.signal });
    }
    onCleanup(() => life.abort());
  });
  // Places the picture for the first time, and again when the speed changes. Scrolling and
  // resizing are no signals, so they come through the listeners.
  createEffect(move);
  return (
    <div class="kestro-behind-page">
      <img ref={picture} class="parallax-slider" src={props.address} alt="" />
    </div>
  );
}
