/** How text inputs format what is typed, by content format. So far only what formats are called. */
export const masks: Record<string, { caption: string }> = {
  us_phone: { caption: 'US Phone' },
  us_ssn: { caption: 'US SSN' },
};
