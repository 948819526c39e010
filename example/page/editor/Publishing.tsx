/** @jsxImportSource solid-js */
import { createSignal } from 'solid-js';
import { editor_lib } from '@/editor/host';
import type { Root } from '@/lang/elements/Root';
import { log } from '@/logger';
import { make } from './add.ts';
import { find_issues, type ShownIssue } from './all_issues.ts';
import { check_all } from './check_again.ts';
import { go_back, publish } from './publish.ts';

/** What the author has published although it fails he isn't asked again. */
const accepted = new Set<string>();

/** What fails on a page that nobody has open, its author hears of before its users do. */
async function ask_first(roots: () => Root[], on_yes: () => void): Promise<void> {
  const found = await find_issues(roots).catch((failure): ShownIssue[] => {
    // What can't be checked can be published all the same.
    log(failure);
    return [];
  });
  const issues = found.map(({ name, message }) => `${name}: ${message}`);
  const unknown = issues.filter((issue) => !accepted.has(issue));
  const publish_it = () => {
    for (const issue of issues) accepted.add(issue);
    on_yes();
  };
  if (!unknown.length) publish_it();
  else editor_lib().ask(question_about(unknown), publish_it);
}

const MOST_SHOWN = 5;

function question_about(issues: string[]): string {
  const rest = issues.length - MOST_SHOWN;
  const shown = [...issues.slice(0, MOST_SHOWN), ...(rest > 0 ? [`and ${rest} more`] : [])];
  return ['This fails once it is published:', ...shown, 'Publish it all the same?'].join('\n\n');
}

export function Publishing(props: { roots(): Root[] }) {
  const [answer, set_answer] = createSignal('');
  const [underway, set_underway] = createSignal(0);
  let last = Promise.resolve();
  const follow = (work: Promise<void>) => {
    set_underway((count) => count + 1);
    void work.finally(() => set_underway((count) => count - 1));
  };
  /** Each wish waits for the one before: on a slow line its author has another before the first is answered. */
  const start = (work: () => Promise<void>, done: string) => {
    last = last
      .then(work)
      .then(
        () => done,
        (error: Error) => `Not ${done.toLowerCase()}: ${error.message}`,
      )
      .then((answer) => void set_answer(answer));
    follow(last);
  };
  return (
    <>
      <button
        type="button"
        onClick={() => {
          set_answer('');
          const publish_all = async () => {
            await publish();
            make(() => void check_all(props.roots()));
          };
          follow(ask_first(props.roots, () => start(publish_all, 'Published')));
        }}
      >
        Publish
      </button>
      <button
        type="button"
        onClick={() =>
          editor_lib().ask('All that waits to be published goes, also what colleagues did.', () =>
            start(go_back, 'As published'),
          )
        }
      >
        Back to what is published
      </button>
      <output aria-label="Publishing">{underway() ? '…' : answer()}</output>
    </>
  );
}
