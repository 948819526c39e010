import { MAX_SEARCH_CHUNK } from '@/constants/db';
import { MEBIBYTE } from '@/constants/storage_units';
import type { AuthorValue } from '@/lang/contracts/values';
import { incremental_json_length } from '@/u/shared/incremental';

/** Where the reading of a long list stands. */
export interface Cursor {
  batch: AuthorValue[];
  /** Position of the next batch. */
  index: number;
  sample_count: number;
  /** In characters of JSON; no number for items that hold no data. */
  average_item_byte_size: number;
}

const FIRST_BATCH = 20;

/** As many items as hold a mebibyte of data together. */
export function batch_size(cursor?: Cursor): number {
  const average = cursor?.average_item_byte_size;
  if (average === undefined || !Number.isFinite(average)) return FIRST_BATCH;
  return Math.min(Math.max(Math.floor(MEBIBYTE / average), 1), MAX_SEARCH_CHUNK);
}

/** Moves on by what was asked for, so that a short batch is followed by an empty one. */
export function next_cursor(cursor: Cursor | undefined, batch: AuthorValue[], n: number): Cursor {
  const { index = 0, sample_count: count = 0, average_item_byte_size = 0 } = cursor ?? {};
  const samples = batch
    .slice(0, FIRST_BATCH)
    .filter((item) => item?._id != null && typeof item.raw === 'function');
  // All of them load at once, not one after the other.
  for (const sample of samples) sample.precache?.();
  const size = incremental_json_length(samples.map((sample) => sample.raw()));
  const sample_count = count + samples.length;
  const average = (average_item_byte_size * count + size) / sample_count;
  return { batch, index: index + n, sample_count, average_item_byte_size: average };
}
