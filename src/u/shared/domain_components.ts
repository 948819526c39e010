/** Endings of two labels under which names are registered. */
const two_label_suffixes = new Set([
  'ac.uk',
  'co.uk',
  'gov.uk',
  'ltd.uk',
  'me.uk',
  'net.uk',
  'nhs.uk',
  'org.uk',
  'plc.uk',
  'police.uk',
  'com.au',
  'com.br',
]);

/** Splits a host into the domain that was registered and the labels in front of it. */
export function get_domain_components(host: string): { top_domain: string; subdomains: string } {
  const labels = host.replace(/^www\./, '').split('.');
  const taken = two_label_suffixes.has(labels.slice(-2).join('.')) ? 3 : 2;
  return {
    top_domain: labels.slice(-taken).join('.'),
    subdomains: labels.slice(0, -taken).join('.'),
  };
}
