import type { ResolvableSwatch } from './resolveValue.ts'
import { roleSlotsOf } from './resolveValue.ts'

/** "Accent 1" for "accent-1", "Font title" for "fontTitle". */
function inWords(name: string): string {
  const words = name.replace(/([a-z])([A-Z\d])/g, '$1 $2').replace(/[-_]/g, ' ')
  return words.charAt(0).toUpperCase() + words.slice(1).toLowerCase()
}

export const themeRoleLabel = inWords
/** "Accent" for "colors.accent". */
export const brandRoleLabel = (role: string): string => inWords(role.split('.').at(-1)!)
export const themeRoleOfSwatch = (swatch: ResolvableSwatch): string | undefined => roleSlotsOf(swatch)[0]
