import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const pages = ['docs/architecture.md', 'docs/apps.md'];
const map = pages.map((page) => readFileSync(page, 'utf8')).join('\n');
const [, picture = ''] = /```\n(.*?)```/s.exec(map) ?? [];
/** What the pages write as code is a path where it has a slash; `<name>` stands for any. */
const paths = [
  ...[...map.matchAll(/`([\w.*<>-]+\/[\w./*<>-]*)`/g)].map(([, path = '']) => path),
  ...(picture.match(/\w+(\/\w+)+/g) ?? []),
];

const exists = (path: string) => {
  const pattern = path.replace(/<\w+>/g, '*').replace(/\/$/, '');
  return ['src/', ''].some((folder) => globSync(`${folder}${pattern}{,.ts,.tsx}`).length);
};

test('every path on the map, and on the page for builders of apps, leads somewhere', () => {
  expect(paths.length).toBeGreaterThan(50);
  expect(paths.filter((path) => !exists(path))).toEqual([]);
});
