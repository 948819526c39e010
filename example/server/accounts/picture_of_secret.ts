import encode from 'qr';

/** Below the code stand two lines of the secret, for whoever reads it on the phone that should scan it. */
const LINE = 16;
const TEXT_HEIGHT = 5;

/** The code that authenticators scan, as an address of its own: no file holds it. */
export function picture_of_secret(link: string, secret: string): string {
  const rows = encode(link, 'raw', { border: 4 });
  const size = rows.length;
  const squares = rows.flatMap((row, y) =>
    row.flatMap((is_dark, x) => (is_dark ? `M${x} ${y}h1v1h-1z` : [])),
  );
  const lines = [secret.slice(0, LINE), secret.slice(LINE)].map((line, at) => {
    const groups = line.replace(/.{4}(?=.)/g, '$& ');
    return `<text x="${size / 2}" y="${size + 2 + at * TEXT_HEIGHT}">${groups}</text>`;
  });
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size + 2 * TEXT_HEIGHT}">
<path fill="#fff" d="M0 0h${size}v${size + 2 * TEXT_HEIGHT}H0z"/>
<path shape-rendering="crispEdges" d="${squares.join('')}"/>
<g font-family="monospace" font-size="4" text-anchor="middle">${lines.join('')}</g>
</svg>`;
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
}
