/*
 * Compares zones made from the browser's Intl data with the library's own table, by reading the
 * same instants and clock times through both.
 */
import zones from 'moment-timezone/data/packed/latest.json';
import { expect, test } from 'vitest';
import { HOUR_MS } from '@/constants/time';
import moment from './date_library';

/** With clocks that skip an hour and show one twice, also south of the equator, by half an hour, and at midnight. */
const NAMES = [
  ...['America/New_York', 'Europe/Berlin', 'Australia/Lord_Howe', 'America/Sao_Paulo'],
  ...['Asia/Kolkata', 'Africa/Casablanca', 'US/Pacific', 'EST', 'Japan', 'IST', 'Mars/Base'],
];
const TIMES = Array.from({ length: 24 * 365 }, (_, hour) => Date.UTC(2018) + hour * HOUR_MS);
/**
 * Steps of 125 days, which reach from 1880 to about 2085.
 */
const OLD_TIMES = Array.from({ length: 600 }, (_, at) => Date.UTC(1880) + at * 3000 * HOUR_MS);
OLD_TIMES.push(0);

const read = (name: string) => {
  const zone = moment.tz.zone(name);
  if (!zone) return null;
  const seen = moment.tz(Date.UTC(2018, 6, 1), name).format();
  const typed = [[2018, 6, 1, 9], [Number.NaN]].map((fields) => moment.tz(fields, name).valueOf());
  // Old offsets can have seconds, hence the rounding. Adding 0 turns -0 into 0, which toEqual
  // tells apart.
  const offsets = [...TIMES, ...OLD_TIMES].map((at) => Math.round(zone.utcOffset(at)) + 0);
  return [seen, typed, offsets, TIMES.map((clock) => zone.parse(clock) + 0)];
};

test('browsers know the zones as the table of the library does', () => {
  // Must be read before the table is loaded, since a zone the library knows is preferred.
  const known = NAMES.map(read);
  moment.tz.load(zones);
  expect(known).toEqual(NAMES.map(read));
});
