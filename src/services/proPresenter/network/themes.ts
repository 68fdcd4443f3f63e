import type { Address } from '../../presentationSystems/records.ts'
import { askProPresenter, path } from './requests.ts'

interface ThemeId {
  uuid: string
  name: string
}
export interface ProPresenterThemeSlide {
  id: ThemeId
  size?: { width: number; height: number }
}
export interface ProPresenterTheme {
  id: ThemeId
  slides?: ProPresenterThemeSlide[]
}
export interface ThemeGroup {
  id: ThemeId
  themes?: ProPresenterTheme[]
  groups?: ThemeGroup[]
}

/** Themes that lie in no group come as one of their own. */
export async function listThemeGroups(address: Address): Promise<ThemeGroup[]> {
  const answer = await askProPresenter<ThemeGroup[] | Omit<ThemeGroup, 'id'>>(address, '/v1/themes')
  if (Array.isArray(answer)) return answer
  const { themes = [], groups = [] } = answer ?? {}
  return themes.length ? [{ id: { uuid: 'ungrouped', name: 'Themes' }, themes }, ...groups] : groups
}

export const themeThumbnailRoute = (themeId: string, slideId: string, quality: number): string =>
  path`/v1/theme/${themeId}/slides/${slideId}/thumbnail?quality=${quality}`
