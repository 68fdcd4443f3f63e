import type { BrandSettings } from '../../layers/templates/builtInThemes.ts'

/** The picture that stands for a theme: one of its slides, or a picture of its own. */
export type ThemeCover =
  | { kind: 'slide'; slideId: string; fileId?: string }
  | { kind: 'image'; assetHash?: string; src?: string }

/** The template that the slides of a library group take. */
export interface GroupTemplateBinding {
  slideId: string
  projectId?: string
  /** Empty when it was chosen on the theme's card. */
  fileId?: string
}
export type GroupTemplates = Record<string, GroupTemplateBinding>

export type ThemeBrand = BrandSettings

/** A project whose template slides restyle the slides of others. */
export interface Theme {
  /** Of the project; "missing:" and the path for one whose folder can't be read. */
  id: string
  name: string
  projectPath: string
  cover?: ThemeCover
  source: 'user' | 'download' | 'default' | (string & {})
  /** Built in: it can't be deleted. */
  readOnly?: boolean
  foundationalKey?: string
  brand?: ThemeBrand
  groupTemplates?: GroupTemplates
  /** An ordinary project that the user marked as a theme. */
  designated?: boolean
  missing?: boolean
  /** Milliseconds. */
  createdAt: number
  updatedAt: number
}

/** False for the two built-in themes that only hold what screens need: they have no look for a song or a reading. */
export const stylesSlides = ({ foundationalKey }: Theme): boolean =>
  foundationalKey !== 'stage-screens' && foundationalKey !== 'masks'

/** A template slide of a theme. */
export interface TemplateRef {
  /** The theme's project folder or the theme's id; empty for the active theme. */
  projectId: string
  fileId: string
  slideId: string
  name?: string
}

/** The fields that a theme adds to its project's manifest. */
export interface ThemeProjectFields {
  themeSource?: string
  themeReadOnly?: boolean
  /** Set once the user changed a built-in theme, and never cleared: its content is then theirs. */
  themeUserModified?: boolean
  themeExcluded?: boolean
  foundationalKey?: string
  foundationalVersion?: number
  brand?: ThemeBrand
  roleDefinitions?: unknown[]
  groupTemplates?: GroupTemplates
  cover?: ThemeCover
  themeContentRevision?: string
  packNameOverride?: boolean
}

/** What new content takes until somebody chooses. */
export const usualThemeId = (themes: readonly Theme[]): string | null =>
  (themes.find((theme) => theme.foundationalKey === 'stage') ?? themes.find((theme) => theme.source === 'default'))
    ?.id ?? null
