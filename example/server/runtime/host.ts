import type { LoginTokens } from '@/lang/contracts/service';
import type {
  StateChange,
  StepResult,
  WorkflowCallOutcome,
  WorkflowServerCall,
} from '@/lang/contracts/workflow_start';
import type { Grant, Password } from '../accounts/accounts.ts';
import type { OneTimeCodes, RightCode } from '../accounts/second_factors.ts';
import type { Change, Fields } from '../data/store.ts';
import type { Mail } from '../messages/mails.ts';
import type { PushText } from '../messages/pushes.ts';

/** Who reads what the server makes, and where. */
export interface Reader {
  /** Of the web page that asks. A phone's app has none. */
  page_url?: string;
  /** That he speaks, the best first. */
  languages?: string[];
}

/** One workflow whose share the server runs, for the user of a session. */
export interface Call extends WorkflowServerCall, Reader {
  timezone_string: string;
  app_last_change?: string;
  push_notification_token?: { token: string; type: string };
  mobile_password_reset_token?: string;
  /** Of a backend workflow that an administrator's token has called. */
  by_administrator?: boolean;
  /** How many workflows have planned each other up to this one. */
  depth?: number;
}

/** A request from outside of the app, for one of its backend workflows. */
export interface Asked {
  /** What is given several times is a list. */
  query: Record<string, string | string[]>;
  headers: Record<string, string>;
  body: unknown;
}
export interface Called {
  event_id: string;
  /** Nobody needs a token. */
  is_open: boolean;
  /** Whoever calls it is told of a success, too, when its condition is not met. */
  may_stay_undone: boolean;
}

/** What one step of a run has done. A call that is taken up again does it no second time. */
export interface Done {
  result: StepResult;
  changes: Record<string, StateChange>;
  /** Has begun to call an outside service, and was not heard of since. */
  is_calling?: true;
  /** The workflow ends here; or the whole run does, until the phone is back. */
  ending?: 'ended' | 'left';
  /** What a custom workflow hands to the one that triggered it. */
  returned?: unknown;
  /** Of a condition, and of a trigger: whether the workflow runs, and with which parameters. */
  runs?: boolean;
  parameters?: Record<string, unknown>;
  /** Of a run that goes on: where it had stopped. */
  stop?: Stop;
}

/** Where a run has left the app, with the custom workflows that led there, the outermost first. */
export interface Stop {
  action_id: string;
  callers: Array<{ trigger_id: string; element: string; parameters: Record<string, unknown> }>;
  /** Results that the phone may not have. */
  results: Record<string, unknown>;
}

/** A backend workflow that the server starts by itself. */
export interface Planned {
  event_id: string;
  /** By the parameter's id, in their plain form. */
  parameters: Record<string, unknown>;
  /** Of whoever has planned it, as the language. */
  time_zone: string;
  language?: string;
  /** In milliseconds since the epoch, as all times here. */
  due: number;
  recurs?: Recurrence;
  /** To what it answers. */
  changed?: ChangedThing;
  by_administrator?: boolean;
  depth?: number;
}

/** A thing that somebody has made, changed or deleted. Where there was none, and is none, stands null. */
export interface ChangedThing {
  id: string;
  type: string;
  before: Fields | null;
  now: Fields | null;
}

export interface Recurrence {
  start: number;
  frequency: string;
  /** Once it is deleted, nothing is left to be done for it. */
  thing_id?: string;
}

/** What a run asks of the server, and gets after a while. */
export interface SlowHost {
  /** The user with that address, if the password is his. */
  user_with(email: string, password: string): Promise<string | null>;
  hash_password(password: string): Promise<Password>;
  /** The text of a file that the user may open; nothing for one that is kept elsewhere. */
  read_file(url: string): Promise<string | null>;
  /** The same one for all tries of a step. */
  random_password(): Promise<string>;
  /** Null when it is wrong. Who has signed in with his password alone is asked, too. */
  check_code(code: string): Promise<RightCode | null>;
  one_time_codes(count: number): Promise<{ codes: string[]; kept: OneTimeCodes }>;
}

/** What a run asks of the server. All but `together` takes and gives plain data. */
export interface Host extends SlowHost {
  /** Whatever the function does stays, or nothing of it. */
  together<T>(fn: () => T): T;

  /** In whose name the run reads and changes things. */
  user_id(): string | null;
  /** How the run calls a user who owes the code of his second factor: until then nothing here is his. */
  known_user(): string | null;
  /** Whether a visitor may get a user of his own: he may have signed in by another request meanwhile. */
  is_latest(): boolean;
  ask_database(command: string, body: object, sees_all: boolean): unknown;
  write(changes: Change[]): void;
  /** Makes things, each with its id. Nobody sees them before `take_staged`, which is quick. */
  stage(batch: string, type: string, things: Fields[]): void;
  drop_staged(batch: string): void;
  take_staged(batch: string): void;

  done(): Record<string, Done>;
  note_done(path: string, done: Done): void;
  /** From now on the step is never begun again. */
  note_calling(path: string): void;
  /** Gives where a run has left the app, once, to the user who ran it. */
  take_stop(run_id: string, action_id: string): Stop | null;
  note_stop(run_id: string, stop: Stop): void;

  // Accounts.

  /** The phone is this user's from now on, or nobody's. `stays`: also after it was closed. */
  become(user_id: string | null, stays: boolean): void;
  /** Signs the user out everywhere, or everywhere else. */
  end_sessions(user_id: string, but_this_one: boolean): void;
  /** What was mailed to the user opens nothing any more. */
  end_links(user_id: string): void;
  find_user(email: string): string | null;
  /** The user whom an outside service knows by this id. */
  find_login(provider: string, id: string): string | null;
  set_password(user_id: string, password: Password): void;
  make_token(grant: Grant, milliseconds: number): string;
  /** For a link in a mail; nothing once its reader was sent enough of them. */
  make_mailed_token(grant: Grant, milliseconds: number): string | null;
  /** The user who was given the token, which serves once. */
  use_token(kind: Grant['kind'], token: string): string | null;
  /** The user who may have a new password, by the link that opened the app. */
  use_password_token(): string | null;

  // The second factor of whoever has signed in.

  uses_second_factor(): boolean;
  /** Gives the picture that an authenticator reads. */
  begin_second_factor(issuer: string, label: string): string;
  /** False when it has been used meanwhile. `spares`: this phone or browser needs none for a month. */
  use_code(code: RightCode, spares: boolean): boolean;
  turn_second_factor(is_on: boolean): void;
  keep_codes(codes: OneTimeCodes): void;

  /** Where the server is: requests may name any host. */
  url(): string;
  /** Where whoever asks uses the app: on its web pages, or by a phone. */
  home(): string;
  /** An address of the server that takes the token. */
  link(page: 'reset_pw' | 'confirm_email' | 'log_in', token: string): string;
  send(mail: Mail): void;
  /** To the devices of these ids. */
  push(device_ids: string[], text: PushText): void;
  delete_file(url: string): void;
  register_device(token: string, type: string): void;
  address_near(lat: number, lng: number): string;
  /** What the map services answer: places of an address, the time zone of a place. */
  ask_maps(query: Record<string, string | number | undefined>): unknown;

  /** To which the run answers, with what it has made of it since. */
  changed_thing(): ChangedThing | null;
  /** Gives the ids by which they can be cancelled, in the same order. */
  plan(planned: Planned[]): string[];
  cancel_planned(id: string): void;
  /** In place of what was planned for the same event and thing; null ends that. */
  set_recurring(event_id: string, thing_id: string | undefined, planned: Planned | null): void;

  log(level: string, message: string, data: object): void;
}

/** What calls to outside services leave with the server, in whatever run they are made. */
export interface CallStorage {
  /** Keeps Base64 content as a file, and gives its address. */
  store_file(name: string, type: string, content: string): string;
  /** Keeps a small text for the time of a login; without one, gives what is kept. */
  small(key: string, value?: string): string | undefined;
  /** Keeps the tokens of a user's account at a service; without new ones, gives what is kept. */
  login_tokens(account: string, tokens?: LoginTokens): LoginTokens | undefined;
  private_settings(): Record<string, string>;
  set_private_setting(name: string, value: string): void;
}

export type Outcome = WorkflowCallOutcome;

/** What a backend workflow answers to whoever has called it. */
export interface Answer {
  /** Of a text. All else is JSON. */
  content_type?: string;
  body: unknown;
}
export interface PlannedOutcome extends Pick<Outcome, 'outcome' | 'error'> {
  answer?: Answer;
  /** When it recurs. */
  again: number | null;
}

/** How the two worlds reach each other: arguments, answers and failures are JSON texts. */
export interface Wire {
  ask(name: string, args: string): string;
  ask_slowly(name: string, args: string): Promise<string>;
  together<T>(fn: () => T): T;
}
/** Told events of streams as they come: the step that it belongs to, and the event's JSON text. */
export type TellText = (step: string, event: string) => void;

export interface AppRuntime {
  /** Runs the server's share of a call. */
  run(call: string, wire: Wire, tell?: TellText): Promise<string>;
  /** Runs a backend workflow, which `item_id` names. Gives a `PlannedOutcome`. */
  run_planned(call: string, wire: Wire, recurs?: Recurrence): Promise<string>;
  called_workflow(name: string, method: string): Called | null;
  /** Gives what `Planned` has as its parameters, or `error`. */
  given_to(event_id: string, asked: string, wire: Wire): string;
  /** Whether a reply may begin before these workflows are done: who signs in gets a cookie at its head. */
  can_stream(item_ids: string[]): boolean;
  /** Makes a call to an outside service for an expression. Gives the reply, or `error`. */
  call_outside(request: string, wire: Wire, tell?: TellText): Promise<string>;
  /** Whether the condition of a privacy role is met for the thing. */
  holds(condition: string, thing: string, wire: Wire): boolean;
  /** What those properties of a web page say, by their names, as JSON text. */
  page_words(page: string, names: string[], reader: Reader, wire: Wire): string;
}
/** Opens the app's runtime for a definition. The wire leads to what calls leave with the server. */
export type OpenApp = (definition: string, storage?: Wire) => AppRuntime;
/** Gives the app data that phones run, as JSON text. */
export type ShipApp = (definition: string, base_url: string) => string;

/** Both take and give JSON texts. */
export interface AppForms {
  /** With short keys, the private settings and the index. */
  stored(definition: string): string;
  readable(stored: string): string;
}
