import type { ApiParameter } from '@/lang/contracts/api_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { OwnerError } from '@/u/shared/errors';
import { apply_template_params } from './apply_template_params';

/** Stands for a value while the author's own parts of an address are looked up. */
const VALUE = 'x0value0x';

/**
 * Puts values into an address. None of them may lead the request, which carries the app's keys, to
 * another place than the author named: the end of the host and both ends of the path stay his. A host
 * that a value gives whole is free. What alone fills "name=[value]" stays the value of that name.
 */
export function fill_address(
  template: string,
  params: Readonly<Record<string, ApiParameter>> | null | undefined,
  value_fn: (id: string, param: ApiParameter) => AuthorValue,
  owner: string,
): string {
  const values: string[] = [];
  const filled = apply_template_params(template, 'bracket', params, (id, param, before, behind) => {
    const value = String(value_fn(id, param) ?? '');
    values.push(value);
    const is_alone = /[?&][^?&=#]+=$/.test(before) && /^(?:[&#]|$)/.test(behind);
    return is_alone ? value.replaceAll('&', '%26').replaceAll('#', '%23') : value;
  });
  if (!values.length) return filled;
  const outline = apply_template_params(template, 'bracket', params, () => VALUE);
  if (leads_there(filled, with_host(outline, values[0] as string))) return filled;
  throw new OwnerError('Address is not correct', {
    display: `${owner} error: a value leads to another place than the address ${template}`,
    is_for_owner: true,
  });
}

/** The outline as an address that can be read. */
function with_host(outline: string, first_value: string): string {
  const [, scheme = '', host] = /^([a-z][a-z\d+.-]*:)?\/\/([^/?#\\]*)/i.exec(outline) ?? [];
  // The first value gives the host, and what comes before it.
  if (host === VALUE || (host === undefined && outline.startsWith(VALUE))) {
    return outline.replace(VALUE, () => first_value);
  }
  if (!host?.endsWith(VALUE)) return outline;
  const before = host.slice(0, -VALUE.length);
  const rest = outline.slice(scheme.length + 2 + host.length);
  // A value at the end gives a port, the rest of the name, or the path.
  const end = before.endsWith(':') ? '1' : before.endsWith('.') ? VALUE : `/${VALUE}`;
  return `${scheme}//${before}${end}${rest}`;
}

function leads_there(address: string, outline: string): boolean {
  // An address may go on from that of its service.
  const base = 'https://service';
  let given: URL;
  let wanted: URL;
  try {
    given = new URL(address, base);
    wanted = new URL(outline, base);
  } catch {
    return false;
  }
  const has_free_port = wanted.port === '1';
  return (
    given.protocol === wanted.protocol &&
    (has_free_port || given.port === wanted.port) &&
    (wanted.hostname.includes(VALUE)
      ? given.hostname.endsWith(wanted.hostname.split(VALUE).at(-1) as string)
      : given.hostname === wanted.hostname) &&
    has_ends_of(given.pathname, wanted.pathname)
  );
}

function has_ends_of(path: string, outline: string): boolean {
  const parts = outline.split(VALUE);
  if (parts.length === 1) return path === outline;
  const [start, end] = [parts[0], parts.at(-1)] as [string, string];
  return path.length >= start.length + end.length && path.startsWith(start) && path.endsWith(end);
}
