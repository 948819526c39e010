import { built_text } from './built_files.ts';

/** What the build made of a module that pages load late, by its path as seen from the page's entry. */
type Files = Record<string, { file: string; css?: string[] } | undefined>;

/**
 * Has a browser load such modules beside the main script, and not only when that asks for them: then their
 * styles would come, too, so here they are named as well.
 */
export async function scripts_of(modules: readonly string[]): Promise<string> {
  const files: Files = JSON.parse((await built_text('/web/files.json')) ?? '{}');
  return modules
    .flatMap((module) => files[module] ?? [])
    .flatMap(({ file, css = [] }) => [
      `<script type="module" crossorigin src="/web/${file}"></script>\n    `,
      ...css.map((one) => `<link rel="stylesheet" crossorigin href="/web/${one}" />\n    `),
    ])
    .join('');
}
