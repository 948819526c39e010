/** The code that a reader may want to be asked beside his password, on the phone and on the web page. */
import {
  type Action,
  by_id,
  type Elements,
  followed_by,
  type Identified,
  type Message,
  on_error,
  on_tap,
  set_states,
  text,
  told_by,
  value,
} from '../stored_forms.ts';
import { button, field, labelled, only_when, width, words } from './basics.ts';

const me = (...fields: Message[]) => value('CurrentUser', {}, ...fields);
/**
 * Refers to what the input holds when an action runs, not to a text known while the app is put
 * together.
 */
const typed = (element_id: string) => told_by(element_id, 'get_data');

const has_factor = me('uses_2fa');
/** Nobody else sees that he keeps a list. As long as he owes the code, the server takes him for nobody. */
export const owes_code = me('uses_2fa', {
  name: 'and_',
  args: me('keeps_list_boolean', 'is_false'),
});
/**
 * The opposite of `owes_code`: both halves are turned and `and_` becomes `or_`, so change the two
 * together. With the factor on and `keeps_list_boolean` no, only `owes_code` holds; with the
 * factor off, only this one.
 */
export const owes_no_code = me('uses_2fa', 'is_false', {
  name: 'or_',
  args: me('keeps_list_boolean', 'is_true'),
});

/** What has come of the last tap. */
export const said = (owner: string) =>
  only_when(
    told_by(owner, 'custom.answer_', 'is_not_empty'),
    words('plain', told_by(owner, 'custom.answer_')),
  );

/**
 * The two belong together: the workflows find their buttons and inputs by ids that the elements
 * have as keys.
 */
interface Form {
  elements: Elements;
  workflows: Record<string, Identified>;
}

/**
 * The input keeps the plain `id`, so `typed(id)` finds it. It isn't `saved_in` anything, so
 * `labelled` asks for no type.
 */
const code_field = (id: string) =>
  labelled(id, 'Code', field('Input', '123 456', { mandatory: true }), 'A code is missing.');
const said_by_error = value('CurrentWorkflowItem', {}, 'message');

/** Asks whoever has shown his password. `owner` has the state "answer". */
export function code_form(id: string, owner: string, ...then: Action[]): Form {
  // Sets the state that `said(owner)` shows. This form doesn't hold that line itself; it appears
  // where `said` is placed.
  const says = (answer: unknown) => set_states(owner, { answer_: answer });
  // `then` follows the check, as it is for readers whose code was accepted. After an error, the
  // message takes the place of “One moment…”.
  return {
    elements: {
      [`${id}_words`]: words('plain', 'Your authenticator shows a code for the reading list.'),
      [`${id}_place`]: code_field(`${id}_code`),
      [`${id}_go`]: button('main', 'Go on'),
      [`${id}_month`]: words('second', 'You won’t be asked here for the next 30 days.'),
    },
    workflows: by_id(
      on_tap(
        `${id}_go`,
        says('One moment…'),
        ['Check2FAToken', { token: typed(`${id}_code`), valid_30_days: true }],
        says(''),
        ...then,
      ),
      on_error(`${id}_go`, says(said_by_error)),
    ),
  };
}

/** The states that `factor_form` wants of its owner. */
export const factor_states = {
  answer_: { display: 'answer', value: 'text' },
  picture_: { display: 'picture', value: 'image' },
};

/** Here a reader switches his second factor on and off. */
export function factor_form(id: string, owner: string): Form {
  const picture = (name: string) => told_by(owner, 'custom.picture_', { name });
  const says = (answer: unknown, states = {}) => set_states(owner, { answer_: answer, ...states });
  // Each step finds its fields on the screen. Factor off and no picture: the password alone, for
  // `begin`. Factor off with a picture: the code alone, for `turn_on`. Factor on: both, for
  // `codes` and `turn_off`.
  const [password, token] = [typed(`${id}_password`), typed(`${id}_code`)];
  const off = me('uses_2fa', 'is_false');
  // Between `begin` and `turn_on`: the picture is there, but the factor is still off. `turn_on`
  // sets the picture to null; if it stayed, this would hold again as soon as the factor is
  // switched off.
  const begun = followed_by(off, { name: 'and_', args: picture('is_not_empty') });
  // Two workflows for one button. The error one is needed to replace “One moment…”, which would
  // else stay when an action fails.
  const step = (element: string, ...actions: Action[]) => [
    on_tap(`${id}_${element}`, says('One moment…'), ...actions),
    on_error(`${id}_${element}`, says(said_by_error)),
  ];
  // `says('One moment…')` is the first action of each step, so number 2 is the first one handed to
  // `step`: for `begin`, `Generate2FAQRCode`. Put another action before it, and this would refer
  // to that one instead.
  const result = (element: string, ...more: Message[]) =>
    value('PreviousStep', { action_id: `${id}_${element}_action_2` }, ...more);
  // The two states of the first text can't hold at once, since one needs the factor on and the
  // other off; with neither, the explanation stands. `ResetInputs` comes last in its steps,
  // because the actions before it still read the password and the code from the inputs.
  return {
    elements: {
      [`${id}_about`]: {
        ...words(
          'plain',
          'With two-factor login nobody comes in by your password alone: you are asked for a code, too, which an authenticator app shows you.',
        ),
        states: {
          0: {
            name: 'it is on',
            condition: has_factor,
            properties: { text: 'Two-factor login is on.' },
          },
          1: {
            name: 'there is a picture',
            condition: begun,
            properties: {
              text: 'Scan this with your authenticator app, or type the key below it there. Then enter the code that it shows.',
            },
          },
        },
      },
      [`${id}_picture`]: only_when(begun, {
        type: 'Image',
        properties: {
          src: told_by(owner, 'custom.picture_'),
          alt_tag: 'Code for your authenticator',
          ...width(260),
          use_aspect_ratio: true,
          horiz_alignment: 'center',
          aspect_ratio_width: 57,
          aspect_ratio_height: 67,
        },
      }),
      [`${id}_password_place`]: only_when(
        me('uses_2fa', { name: 'or_', args: picture('is_empty') }),
        labelled(
          `${id}_password`,
          'Password',
          field('Input', 'Your password', { content_format: 'password', mandatory: true }),
          'A password is missing.',
        ),
      ),
      [`${id}_code_place`]: only_when(
        me('uses_2fa', { name: 'or_', args: picture('is_not_empty') }),
        code_field(`${id}_code`),
      ),
      [`${id}_answer`]: said(owner),
      [`${id}_begin`]: only_when(
        followed_by(off, { name: 'and_', args: picture('is_empty') }),
        button('main', 'Set up two-factor login'),
      ),
      [`${id}_turn_on`]: only_when(begun, button('main', 'Switch it on')),
      [`${id}_codes`]: only_when(has_factor, button('quiet', 'Get one-time codes')),
      [`${id}_turn_off`]: only_when(has_factor, button('quiet', 'Switch it off')),
    },
    workflows: by_id(
      ...step(
        'begin',
        ['Generate2FAQRCode', { password }],
        says('', { picture_: result('begin') }),
      ),
      ...step(
        'turn_on',
        ['Validate2FAToken', { token }],
        says('Get some one-time codes, too: they let you in when your phone is lost.', {
          picture_: null,
        }),
        ['ResetInputs'],
      ),
      ...step(
        'codes',
        ['GenerateOneTimeCodes', { password, token }],
        says(
          text(
            'Keep these well. Each lets you in once:\n',
            result('codes', { name: 'join', args: 'line_break' }),
          ),
        ),
      ),
      ...step('turn_off', ['Disable2FA', { password, token }], says('Two-factor login is off.'), [
        'ResetInputs',
      ]),
    ),
  };
}
