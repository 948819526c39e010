import type { LibObject } from '../src/lib.ts';

/** Any part of it: of what a function returns, too. */
export type Part<T> = T extends (...args: infer Given) => infer Result
  ? (...args: Given) => Part<Result>
  : T extends JQuery | Node
    ? T
    : T extends object
      ? { [Name in keyof T]?: Part<T[Name]> }
      : T;

/** Members that the lib has, each with as much of it as the test needs. */
export type LibParts = { [Name in keyof LibObject]?: Part<LibObject[Name]> };

/** The parts as a whole lib, to be installed: what the runtime renames is an error here. */
export const lib_of = (parts: LibParts): LibObject => parts as unknown as LibObject;
