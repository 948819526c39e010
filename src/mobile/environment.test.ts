/*
 * Takes the module's one environment value through unset, set and refused a second time within a
 * single test, because nothing clears it.
 */
import { expect, test } from 'vitest';
import { getEnvironment, setEnvironment } from './environment';

test('the execution environment is set once', () => {
  expect(getEnvironment).toThrow('Environment not set');
  setEnvironment({ executionEnvironment: 'prod' });
  expect(() => setEnvironment({ executionEnvironment: 'local' })).toThrow(
    'Setting environment twice',
  );
  expect(getEnvironment()).toEqual({ executionEnvironment: 'prod' });
});
