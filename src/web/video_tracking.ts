/*
 * Loads YouTube's player script, binds a player to the given frame id and reports its state,
 * quality and rate changes. The script has to load before the global YT can be read, and the
 * player is built only inside YT.ready. Each event then builds its payload through run_once and
 * hands it to track, while a rejection goes to log.
 */
import { track } from '@/client/analytics';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';

/*
 * Tells the platform's analytics how the videos on its own pages are watched.
 */

/** Seconds that the user may take to load. */
const TIMEOUT = 30;
const SCRIPT = 'https://www.youtube.com/iframe_api';

/** By the player's code. */
export const translate_youtube_event: Record<number, string | undefined> = {
  '-1': 'unstarted',
  0: 'ended',
  1: 'playing',
  2: 'paused',
  3: 'buffering',
  5: 'video cued',
};

/**
 * Without 'unstarted', so code 2 gives "Youtube video paused", but -1 gives "Youtube video:
 * unknown event -1", just as a code missing from the table does.
 */
const told = ['ended', 'playing', 'paused', 'buffering', 'video cued'];

export function get_segment_event_to_track(code: number): string {
  const state = translate_youtube_event[code];
  return state && told.includes(state)
    ? `Youtube video ${state}`
    : `Youtube video: unknown event ${code}`;
}

interface Player {
  getVideoData(): { title: string };
  getCurrentTime(): number;
  getDuration(): number;
  getPlaybackRate(): number;
  getPlaybackQuality(): string;
}

interface Players {
  ready(callback: () => void): void;
  Player: new (
    frame_id: string,
    options: { videoId: string; events: Record<string, (event: { data: number }) => void> },
  ) => Player;
}

/** Reactive. */
export function build_segment_payload(video_id: string, player: Player, event_name: string) {
  const user = or_throw().current_user();
  return {
    video_id,
    video_title: player.getVideoData().title,
    video_timestamp_in_secs: player.getCurrentTime(),
    video_total_duration: player.getDuration(),
    video_playback_rate: player.getPlaybackRate(),
    video_playback_quality: player.getPlaybackQuality(),
    event_name,
    current_user_id: user._id(),
    current_user_email: ktypes.get('user').get_message('email').evaluate(user),
  };
}

/**
 * Each call appends another element, even for the same address. On failure the promise rejects
 * with the DOM event, not with an Error.
 */
export const inject_script = (src: string): Promise<void> =>
  new Promise((resolve, reject) => {
    const script = Object.assign(document.createElement('script'), { src });
    script.onload = () => resolve();
    script.onerror = reject;
    document.head.append(script);
  });

export async function inject_youtube_tracking(
  _instance: unknown,
  frame_id: string,
  video_id: string,
): Promise<void> {
  try {
    await inject_script(SCRIPT);
  } catch (error) {
    console.error(error);
    // A failed load ends here and the promise still resolves, so a caller can't tell from it that
    // nothing is tracked.
    return;
  }
  const { YT } = globalThis as unknown as { YT: Players };
  YT.ready(() => {
    // The handlers refer to player, which is declared below. That holds as long as events arrive
    // after the constructor has returned; an earlier read of the constant would throw.
    const tell = (event_name: string, get_title: (code: number) => string) => ({
      [event_name]: ({ data }: { data: number }) =>
        void run_once(TIMEOUT, () => build_segment_payload(video_id, player, event_name)).then(
          (payload) => track(get_title(data), payload),
          log,
        ),
    });
    const player: Player = new YT.Player(frame_id, {
      videoId: video_id,
      events: {
        ...tell('onStateChange', get_segment_event_to_track),
        ...tell('onPlaybackQualityChange', () => 'Youtube video playback quality changed'),
        ...tell('onPlaybackRateChange', () => 'Youtube video playback rate changed'),
      },
    });
  });
}
