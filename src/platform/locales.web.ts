/** The library also works out how each region writes numbers, which takes a browser long. */
export const getLocales = () =>
  navigator.languages.map((languageTag) => ({
    languageTag,
    languageCode: languageTag.split('-')[0] ?? languageTag,
  }));
