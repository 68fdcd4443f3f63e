/** Whether white can be read on it. What is no plain colour counts as dark, as slides usually are. */
export function isDarkColor(color: string): boolean {
  const parts = /^#(..)(..)(..)/.exec(color)
  if (!parts) return true
  const [red, green, blue] = parts.slice(1).map((part) => Number.parseInt(part, 16)) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 128
}
