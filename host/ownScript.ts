/**
 * The text of a function, to run in a thread or process of its own. The function may use nothing from outside
 * itself but its parameters: `load` (which is `require`) and the helper functions passed along.
 */
export function asScript<H extends ((...values: never[]) => unknown)[]>(
  work: (load: NodeJS.Require, ...helpers: H) => void,
  ...helpers: H
): string {
  const values = ['require', ...helpers.map((helper) => `(${helper.toString()})`)]
  // Some builds wrap inner functions in `__name`, which only exists in their own files.
  return `const __name = (value) => value;(${work.toString()})(${values.join(',')})`
}
