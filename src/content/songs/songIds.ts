import { randomBase36 } from '../../model/ids.ts'

export const createSectionId = (): string => `section_${Date.now()}_${randomBase36(7)}`
export const createLineId = (): string => `line_${Date.now()}_${randomBase36(7)}`
export const createChordId = (indexInLine: number): string => `chord_${Date.now()}_${indexInLine}_${randomBase36(7)}`
