/*
 * Checks how the text of plugin code becomes a function, and what the owner is told when that or a
 * run goes wrong. Text goes through `extract_code` and `create_code` directly, or through a
 * `PluginCode` that also keeps and reports. The logger is a mock cleared before each test, and
 * `told` reads its calls as pairs of message and display.
 */
import '@/mobile/prelude';
import { beforeEach, expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import { create_code, extract_code, get_plugin_execution_time } from './code';
import { PluginCode } from './PluginCode';
import { failure_of_plugin } from './stray_failure';

const log = vi.fn();
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
});
const told = () => log.mock.calls.map(([, message, { display }]) => [message, display]);

const plugin = (is_testing = false) =>
  new PluginCode({ name: 'stars', human: 'Stars', is_testing: () => is_testing });

// The body reaches from the first brace after the parameters to the last one, so inner braces
// stay. A space after `function`, or an arrow, means that no function is found.
test.each([
  ['function(properties, context) { if (1) { go() } }', 'properties, context', ' if (1) { go() } '],
  ['// mine\nasync function(a) { b }', 'a', ' b '],
  ['function (a) { b }', undefined, ''],
  ['(a) => { b }', undefined, ''],
])('of %j the parameters and the body are compiled', (text, vars, body) => {
  // Each character of the label that is no letter, digit, underscore or slash becomes a dash, so
  // the space and the parenthesis before `new` give two.
  expect(extract_code(text, 'Stars 1.5 (new)')).toEqual({
    vars,
    code: `${body}\n//# sourceURL=PLUGIN_Stars-1-5--new-.js`,
  });
});

test('the code of a component is given React Native, and gives the component', () => {
  const code = create_code(
    'function() { return ReactNative.name + props.stars; }',
    'draw',
    (failure) => expect.fail(String(failure)),
    undefined,
    true,
  );
  // The first call hands over React Native and returns the component; the second draws it with its
  // props.
  expect(code?.({ name: 'toolkit' })({ stars: 5 })).toBe('toolkit5');
  expect(get_plugin_execution_time().get('draw')).toBeGreaterThan(0);
});

test('the owner is told of code that can’t run, and of code that does nothing', () => {
  const code = plugin();
  const broken = { fn: 'function() { return [ }' };
  expect(code.create_run_mode_code(broken, 'update (Stars)')).toBeUndefined();
  // The same record is not compiled again, so this adds no second report.
  code.create_run_mode_code(broken, 'update (Stars)');
  // Without a record the piece itself serves as the key.
  code.create_run_mode_code(undefined, 'reset (Stars)');
  expect(told()).toEqual([
    [
      'error parsing plugin code',
      expect.stringContaining(`update (Stars). Please check \n${broken.fn}`),
    ],
    ['error parsing plugin code', expect.stringMatching(/missing function$/)],
  ]);
  log.mockClear();

  expect(
    code.create_run_mode_code({ fn: '(instance) => { instance.show() }' }, 'a')?.(),
  ).toBeUndefined();
  // Blank text does nothing either, but counts as left empty and isn't reported.
  code.create_run_mode_code({ fn: '  ' }, 'b');
  expect(told()).toEqual([
    ['plugin code has no function', expect.stringContaining('does nothing in a')],
  ]);
});

test('a failure is told with the plugin, its element and where it happened', () => {
  const code = plugin(true);
  const run = code.create_run_mode_code({ fn: 'function() { missing.name }' }, 'update (Stars)');
  const element = { element: { E: { display: 'Rating' } } } as never;
  expect(code.run_with_error({ element }, () => run?.())).toBeUndefined();
  const [[message, display]] = told() as [[string, string]];
  expect(message).toBe('plugin evaluation error');
  // Three lines of the stack are told: the message, the place in the plugin's code and one more.
  expect(display).toMatch(
    /^The plugin Stars \/ element Rating threw the following error: ReferenceError: missing is not defined\n.*PLUGIN_stars\/Stars-update--Stars-\.js.*\n.* \(please check your plugin's code\)$/,
  );
});

test('what a plugin’s function throws later is known by where it comes from', () => {
  // The returned function fails after the run has ended, when `run_with_error` could no longer
  // catch it.
  const run = plugin().create_run_mode_code({ fn: 'function() { return () => missing() }' }, 'x');
  const caught = (fn: () => void) => {
    try {
      fn();
    } catch (thrown) {
      return failure_of_plugin(thrown)?.message;
    }
  };
  expect(caught(run?.())).toBe('plugin evaluation error');
  expect(caught(() => JSON.parse('{'))).toBeUndefined();
});
