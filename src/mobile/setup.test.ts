import { expect, test, vi } from 'vitest';
import { load_plugin } from '@/services/shared/plugin_loader';
import { setup } from './setup';
import { keep_splash_screen } from './splash_screen';

vi.hoisted(() => vi.stubGlobal('window', {}));
// They need a screen.
vi.mock('./registerElements', () => ({ registerElements: vi.fn() }));
vi.mock('./splash_screen', () => ({ keep_splash_screen: vi.fn() }));
vi.mock('./crash_reports', () => ({
  start_crash_reports() {
    throw new Error('No address');
  },
}));

test('a step that fails is named, and ends the start', () => {
  vi.useFakeTimers();
  expect(setup).toThrow('No address (at the start, step "crash reports")');
  expect(load_plugin('Ktype:text')).toBeTruthy();
  expect(keep_splash_screen).not.toHaveBeenCalled();
});
