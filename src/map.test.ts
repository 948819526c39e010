import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const map = readFileSync('docs/architecture.md', 'utf8');
const [, picture = ''] = /```\n(.*?)```/s.exec(map) ?? [];
/** What the map writes as code is a path where it has a slash; `<name>` stands for any. */
const paths = [
  ...[...map.matchAll(/`([\w.*<>-]+\/[\w./*<>-]*)`/g)].map(([, path = '']) => path),
  ...(picture.match(/\w+(\/\w+)+/g) ?? []),
];

const exists = (path: string) => {
  const pattern = path.replace(/<\w+>/g, '*').replace(/\/$/, '');
  return ['src/', ''].some((folder) => globSync(`${folder}${pattern}{,.ts,.tsx}`).length);
};

test('every path on the map leads somewhere', () => {
  expect(paths.length).toBeGreaterThan(50);
  expect(paths.filter((path) => !exists(path))).toEqual([]);
});
