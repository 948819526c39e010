export {
  type DateNames,
  format_date,
  format_date_interval,
  print_date_interval,
} from './dates/format';
export { date_math } from './dates/math';
export { mk_date, require_date_library, timestamp, to_zoned_date } from './dates/values';
