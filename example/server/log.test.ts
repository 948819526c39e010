/*
 * Checks that control characters are replaced before text reaches the terminal, and that a missing
 * server method is named in the owner's log, while the user's outcome has just the error's class
 * and empty args.
 */
import { expect, test, vi } from 'vitest';
import { call, open_server_world } from '../../test/server_world.ts';
import { actions, workflow } from '../../test/workflows.ts';
import { keep_log, printable } from './log.ts';

test('what clients have logged gives the terminal no orders', () => {
  expect(printable('\x1b]0;title\x07\n\tline\r\x9b2J')).toBe(
    '\uFFFD]0;title\uFFFD\n\tline\uFFFD\uFFFD2J',
  );
});

test('the owner reads which method his server lacks, and the user that something went wrong', async () => {
  const steps = actions(['WaterPlants']);
  const { start } = open_server_world({
    actions: { WaterPlants: { field_names: {}, server_method: 'water_plants' } },
    workflows: { press: workflow('ButtonClicked', {}, steps) },
  });
  // Where the output is no terminal, print_log stays silent until this is called.
  keep_log();
  const print = vi.spyOn(console, 'log').mockReturnValue();
  const { outcomes } = await start([call('press')]);
  expect(print.mock.lastCall?.[0]).toMatch(/no method "water_plants".*owner_error/s);
  expect(outcomes[0].error).toMatchObject({ error_class: 'OwnerError', args: {} });
});
