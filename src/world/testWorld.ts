/** A world for tests: real subjects, and only those other parts that the test provides. */

import { Subjects } from './subjects/subjects';
import type { WorldRuntime } from './worldRuntime';

/** All parts are optional at any depth, but must have the right types. */
type Given<Part> = Part extends readonly unknown[] | ArrayBufferView
  ? Readonly<Part>
  : Part extends (...args: infer Args) => infer Result
    ? (...args: Args) => Given<Result>
    : Part extends object
      ? { readonly [Name in keyof Part]?: Given<Part[Name]> }
      : Part;

export const testWorld = (parts: Given<WorldRuntime>): WorldRuntime =>
  ({ ...new Subjects(), ...parts }) as unknown as WorldRuntime;
