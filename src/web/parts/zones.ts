import moment from 'moment-timezone';
import table from 'moment-timezone/data/packed/latest.json';

// Code of plugins may ask for the names of all zones, those of a country and short ones.
moment.tz.load(table);
