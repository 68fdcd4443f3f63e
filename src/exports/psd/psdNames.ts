import { twoDigits } from '../../services/packs/downloadsManifest.ts'
import { parseVariantKey } from '../../model/variantKeys.ts'
import type { ExportedSlide } from '../exportedSlides.ts'

const years = /\b(?:20)?(\d\d)\b/g

export function getProjectAbbreviation(name: string): string {
  const year = [...name.matchAll(years)][0]?.[1] ?? ''
  const words =
    name
      .replace(years, '')
      .replace(/[^a-z\s]/gi, '')
      .match(/\S+/g) ?? []
  const initials = words.slice(0, 4).map((word) => word[0]!.toUpperCase())
  return initials.join('') + year || 'PRJ'
}

const formatAbbreviations = Object.entries({
  widescreen: 'W',
  vertical: 'V',
  square: 'SQ',
  broadcast: 'B',
  social: 'S',
  '16x9': 'W',
  '9x16': 'V',
  '1x1': 'SQ',
  '4x3': '43',
})
export const getFormatAbbreviation = (formatId: string): string =>
  formatAbbreviations.find(([part]) => formatId.toLowerCase().includes(part))?.[1] ?? formatId.slice(0, 2).toUpperCase()

const toPlain = (text: string) => text.replace(/[^\w-]/g, '-').replace(/-+/g, '-')

export function psdFileName(
  projectName: string,
  { slideName, slideNumber, variantKey }: Pick<ExportedSlide, 'slideName' | 'slideNumber' | 'variantKey'>,
): string {
  const format = toPlain(getFormatAbbreviation(parseVariantKey(variantKey)?.formatId ?? ''))
  return `${getProjectAbbreviation(projectName)}_${toPlain(slideName).slice(0, 100)}_${format}${twoDigits(slideNumber)}.psd`
}
