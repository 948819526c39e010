/*
 * Draws a video player and replaces it when its description changes. After the element becomes
 * visible, an autorun in run_video calls read_player, which turns properties into a tag with
 * attributes, and node_of builds the node from these. In run mode drawing passes through
 * video_queue, a promise chain that all callers share; otherwise a still picture is drawn at once.
 * Unless is_older is set, a spacer with the element's proportions is appended after it.
 */
import { FILM } from '@/constants/film_picture';
import { proportions } from '@/core/core_elements/components/aspect_ratio';
import { should_block_cookies } from '@/core/core_elements/shared/cookies';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { get_hardcoded_plugin } from '@/services/shared/plugin_registry';
import { rgb_to_hex } from '@/u/shared/colors';
import { LUID } from '@/u/shared/ids';
import { encode_uri_component } from '@/u/shared/uri';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { keep_proportions } from '@/web/pictures';
import { inject_youtube_tracking } from '@/web/video_tracking';
import './video.css';

/** Milliseconds. */
const TIME_TO_DRAW = 20;
const BETWEEN_PLAYERS = 10;

export const video: WebHalf = {
  get_html: () => '<div></div>',
  notify_width: (instance, width) => void keep_proportions(instance, width, true),
  initialize: (instance) => run_video(instance),
};

/**
 * Holds plain strings only, so two descriptions can be compared as JSON.
 */
interface Player {
  video_id: string;
  /** Its tag, and the attributes of that. */
  tag: string;
  attributes: Record<string, string>;
}

/** Draws the player, and another one when anything but its size has changed. */
export function run_video(instance: WebElementInstance, is_older = false): void {
  // Made once for each run_video call: a new id in every draw would make each description differ
  // from the last and reload the player.
  const frame_id = `youtube_uuid_${LUID()}`;
  let drawn = '';
  const draw = () => {
    const player = read_player(instance, frame_id, is_older);
    const latest = JSON.stringify(player);
    // Without a player JSON.stringify gives undefined, which equals no string, so a first run
    // without a video still gets past this check.
    if (latest === drawn) return;
    drawn = latest;
    const canvas = instance.drawn_node?.[0];
    canvas?.classList.add('video-box');
    if (!instance.run_mode()) {
      canvas?.replaceChildren(node_of({ tag: 'img', attributes: { src: FILM } }, is_older));
    } else if (player) {
      // The drawing is put off, so it uses the player read in this run, and a later change queues
      // another drawing behind it.
      video_queue(() => {
        canvas?.replaceChildren(node_of(player, is_older));
        if (!is_older) canvas?.append(spacer_of(instance));
        if (instance.get_static_property('video_source') !== 'youtube') return;
        if (or_throw().appname() !== 'vantor') return;
        void inject_youtube_tracking(instance, frame_id, player.video_id);
      }, instance);
      // The queued function appends its own spacer; one added here would be thrown away by its
      // replaceChildren.
      return;
    } else canvas?.replaceChildren();
    if (!is_older) canvas?.append(spacer_of(instance));
  };
  instance.wait_for_visible_lite(() =>
    instance.setTimeout(() => void instance.autorun(draw), TIME_TO_DRAW),
  );
}

function node_of({ tag, attributes }: Omit<Player, 'video_id'>, is_older: boolean): HTMLElement {
  const node = document.createElement(tag);
  node.className = is_older ? 'video-player' : 'video-player fills-element';
  for (const [name, value] of Object.entries(attributes)) node.setAttribute(name, value);
  return node;
}

/** Gives the element its height, where that follows its width. */
function spacer_of({ element }: WebElementInstance): HTMLElement {
  const spacer = document.createElement('div');
  for (const [name, value] of Object.entries(proportions(element))) {
    spacer.style.setProperty(name, `${value}`);
  }
  return spacer;
}

/**
 * The end of the chain, shared by the whole module. Each call to video_queue hangs its work on it
 * and becomes the new end.
 */
let last_player: Promise<void> = Promise.resolve();

/** Players begin one after another: each loads a page of its own. One that fails holds up no other. */
export function video_queue(draw: () => void, instance: WebElementInstance): void {
  // The wait is counted from the end of the previous turn: three calls made together begin after
  // roughly 10, 20 and 30 milliseconds.
  const begin = async () => {
    await new Promise((resolve) => setTimeout(resolve, BETWEEN_PLAYERS));
    // The element may have been destroyed while it waited for its turn.
    if (!instance.is_destroyed()) draw();
  };
  // The catch is part of what is stored, so the chain goes on resolved after a failure; a rejected
  // end would skip every later begin.
  last_player = last_player.then(begin).catch(log);
}

/** Of the address of a page that shows the video, or of the id alone. */
const id_after = (start: string, video: string): string =>
  (video.split(start)[1] ?? video).split(/[&?#]/, 1)[0] ?? '';

type Settings = Record<'autoplay' | 'loop', boolean> & { colour: AuthorValue; is_older: boolean };
type Read = (
  video: string,
  settings: Settings,
) => { id: string; attributes: Record<string, string> };

const players: Record<string, Read | undefined> = {
  youtube(video, { autoplay, loop, is_older }) {
    // From "watch?v=abc&t=5" the split leaves "abc&t=5" and the cut at "&" leaves "abc". A bare
    // "abc" passes through whole.
    const id = id_after('watch?v=', video);
    const name = encode_uri_component(id);
    // YouTube repeats a single video only if playlist names it as well, hence the id a second
    // time. Options that are off are false here and drop out in filter(Boolean).
    const query = [
      'rel=0',
      !is_older && 'enablejsapi=1',
      autoplay && 'autoplay=1',
      loop && `loop=1&playlist=${name}`,
    ];
    const src = `//www.youtube.com/embed/${name}?${query.filter(Boolean).join('&')}`;
    return { id, attributes: { frameborder: '0', allowfullscreen: '', src } };
  },
  vimeo(video, { autoplay, loop, colour }) {
    const id = id_after('vimeo.com/', video);
    const shown = String(colour ?? '');
    // The slice below drops one leading character, so "#1ab7ea" is sent as "1ab7ea". A colour that
    // starts with "rgb" is therefore turned into hex first.
    const code = shown.startsWith('rgb') ? rgb_to_hex(shown).code : shown;
    const query = [
      `title=0&byline=0&portrait=0&color=${encode_uri_component(code.slice(1))}`,
      autoplay && 'autoplay=1',
      loop && 'loop=1',
    ];
    const src = `//player.vimeo.com/video/${encode_uri_component(id)}?${query.filter(Boolean).join('&')}`;
    return { id, attributes: { frameborder: '0', allowfullscreen: '', src } };
  },
  // Used when no token was found; with one, read_player describes a ziggeoplayer tag and never
  // gets here.
  ziggeo: (id, { autoplay }) => ({
    id,
    attributes: {
      frameborder: '0',
      scrolling: 'no',
      referrerpolicy: 'no-referrer',
      allowspeakers: '',
      ...(autoplay && { allowautoplay: '' }),
      allowfullscreen: '',
      src: `https://ziggeo.io/p/${encode_uri_component(id)}`,
    },
  }),
};

/** Reactive: nothing without a video. */
function read_player(
  instance: WebElementInstance,
  frame_id: string,
  is_older: boolean,
): Player | undefined {
  const read = (name: string) => evaluate_property(instance, name);
  const source = String(read('video_source'));
  const video = String(read('video_id') ?? '').trim();
  // Blank space alone counts as no video, and in run mode run_video then empties the canvas.
  if (!video) return undefined;
  const is_running = instance.run_mode();
  // Outside run mode autoplay and loop are false without being read, so changing them there does
  // not rerun the draw.
  const autoplay = is_running && !!read('autoplay');
  const loop = is_running && !!read('loop');
  // False for any other source and empty when ziggeo has no token; either way the iframe below is
  // used.
  const application = source === 'ziggeo' && token_of(read('auth_token'));
  if (application) {
    const settings = { autoplay: `${autoplay}`, loop: `${loop}`, theme: 'modern' };
    const size = { width: '100%', height: '100%' };
    const attributes = { video, application, auth: 'true', ...size, ...settings };
    return { video_id: video, tag: 'ziggeoplayer', attributes };
  }
  const colour = source === 'vimeo' ? read('control_color_vimeo') : null;
  // A source without an entry in players yields undefined: the frame is still described, but
  // without a src.
  const player = players[source]?.(video, { autoplay, loop, colour, is_older });
  const sandbox = is_older ? 'allow-scripts' : 'allow-same-origin allow-presentation allow-scripts';
  // The sandbox attribute is there only while cookies are to be blocked. The frame's id goes to
  // the same players that get enablejsapi=1, YouTube ones that are not older.
  return {
    video_id: player?.id ?? '',
    tag: 'iframe',
    attributes: {
      allow: 'autoplay; fullscreen',
      ...(should_block_cookies() && { sandbox }),
      ...(source === 'youtube' && !is_older && { id: frame_id }),
      ...player?.attributes,
    },
  };
}

/** The author's own, or that of the app. */
function token_of(own_token: AuthorValue): string | undefined {
  if (own_token) return String(own_token);
  const service: AuthorValue = get_hardcoded_plugin('ziggeo');
  // Without the plugin, or without the name of its key, this is falsy and read_player falls back
  // to the iframe.
  return service?.key_for_html_header && service.get_key(service.key_for_html_header, null, true);
}
