import { transformSync } from '@babel/core';
import async_generators from '@babel/plugin-transform-async-generator-functions';
import block_scoping from '@babel/plugin-transform-block-scoping';

const LOOP = /\b(?:for\s*(?:await\s*)?\(|while\s*\(|do\s*\{)/;
/** An arrow, a function or class, or a method. */
const MAKES_FUNCTION =
  /=>|\b(?:function|class)\b|(?<![\w$])(?!(?:if|for|while|switch|catch|with)\b)[\w$]+\s*\([^()]*\)\s*\{/;
const ASYNC_GENERATOR = /\basync\s+function\s*\*|\basync\s*\*/;

/**
 * Phones compile code while the app runs without block scoping: the functions that a loop makes share
 * its variables, and all see the last value. They refuse async generators.
 */
export function is_misread(code: string): boolean {
  const loop = LOOP.exec(code);
  return ASYNC_GENERATOR.test(code) || (!!loop && MAKES_FUNCTION.test(code.slice(loop.index)));
}

/** Writes the code so that phones understand it. Its lines stay where they are. */
export function for_phones(code: string): string {
  // Babel changes how all errors tell where they come from.
  const { prepareStackTrace, stackTraceLimit } = Error;
  try {
    const made = transformSync(code, {
      plugins: [block_scoping, async_generators],
      configFile: false,
      babelrc: false,
      sourceType: 'script',
      retainLines: true,
      compact: false,
      highlightCode: false,
      parserOpts: { allowReturnOutsideFunction: true },
    });
    return made?.code ?? code;
  } finally {
    Object.assign(Error, { prepareStackTrace, stackTraceLimit });
  }
}
