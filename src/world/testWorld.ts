/** A world for tests: its subjects are real, and of everything else there is what the test gives. */

import { Subjects } from './subjects/subjects';
import type { WorldRuntime } from './worldRuntime';

/** Any part may be missing, at any depth. What is there has to fit. */
type Given<Part> = Part extends readonly unknown[] | ArrayBufferView
  ? Readonly<Part>
  : Part extends (...args: infer Args) => infer Result
    ? (...args: Args) => Given<Result>
    : Part extends object
      ? { readonly [Name in keyof Part]?: Given<Part[Name]> }
      : Part;

export const testWorld = (parts: Given<WorldRuntime>): WorldRuntime =>
  ({ ...new Subjects(), ...parts }) as unknown as WorldRuntime;
