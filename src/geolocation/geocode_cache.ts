import type { AuthorValue } from '@/lang/contracts/values';
import type { GeographicAddress } from './k_location_utils';

export type GeocodeParameters = Record<string, AuthorValue>;
export type Hasher = (parameters: GeocodeParameters) => string;
export type ToAddress = (result: AuthorValue) => GeographicAddress;
export interface GeocodeOptions {
  /** Tells the user that an address could not be found. */
  alert_on_failure?: boolean;
  /** Raises the not-ready signal even where others would collect it. */
  throw_not_ready?: boolean;
}
export type RequestGeocode = (
  parameters: GeocodeParameters,
  to_address: ToAddress,
  /** Nothing is the wish to ask again. */
  store: (address: GeographicAddress | null | undefined) => void,
  options: GeocodeOptions,
) => void;

type Known = GeographicAddress | null | undefined;

/** Null where the geocoder found nothing. */
const addresses = new Map<string, GeographicAddress | null>();

export function get_from_cache(parameters: GeocodeParameters, hasher: Hasher): Known {
  return addresses.get(hasher(parameters));
}

/** Until the server has answered, the request raises the not-ready signal. */
export function request_geocode(
  parameters: GeocodeParameters,
  to_address: ToAddress,
  options: GeocodeOptions,
  hasher: Hasher,
  request: RequestGeocode,
): Known {
  const key = hasher(parameters);
  if (!addresses.has(key)) {
    const store = (address: Known) =>
      address === undefined ? addresses.delete(key) : addresses.set(key, address);
    request(parameters, to_address, store, options);
  }
  return addresses.get(key);
}
