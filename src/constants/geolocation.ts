/** Characters of the geohash in the old form of an address. */
export const GEOHASH_PRECISION = 15;

export const MAP_MAX_REQUEST_PER_MINUTE = 2;
export const SERVER_SIDE_MAX_REQUEST_PER_MINUTE = 6;
export const AUTOCOMPLETE_SERVER_SIDE_MAX_REQUEST_PER_MINUTE = 12;

export const SAMPLE_VALUE = {
  lat: 38.89767,
  lng: -77.03655,
  address: '1600 Pennsylvania Avenue NW, Washington, DC 20500, USA',
  components: {
    'street number': '1600',
    street: 'Pennsylvania Avenue Northwest',
    neighborhood: 'Northwest Washington',
    city: 'Washington',
    'state code': 'DC',
    state: 'District of Columbia',
    county: 'District of Columbia',
    'zip code': '20500',
    country: 'United States',
    'country code': 'US',
  },
};

export const SAMPLE_VALUE_FRANCE = {
  lat: 43.9114,
  lng: 5.2002,
  address: '84220 Gordes, France',
  components: {
    city: 'Gordes',
    'state code': 'PACA',
    state: "Provence-Alpes-Côte d'Azur",
    country: 'France',
    'country code': 'FR',
  },
};
