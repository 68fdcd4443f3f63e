export type ThemeSource =
  | 'destination'
  | 'renderer'
  | 'playlist-item'
  | 'playlist'
  | 'slide'
  | 'file'
  | 'global'
  | 'program-default'
export interface ThemeResolution {
  themeId: string | null
  source: ThemeSource
}
type Choice = string | null | undefined
export interface ThemeChoices {
  destinationThemeId?: Choice
  rendererThemeId?: Choice
  playlistItemThemeId?: Choice
  playlistThemeId?: Choice
  slide?: { themeRef?: { themeId?: Choice } | null } | null
  file?: { themeId?: Choice } | null
  globalActiveThemeId?: Choice
  /** Without it every named theme counts as there. */
  themeExists?: (themeId: string) => boolean
}

/** The theme under which a slide is shown: the nearest choice that still exists. Editor and outputs both ask here. */
export function resolveThemeForContent(choices: ThemeChoices): ThemeResolution {
  const inOrder: [ThemeSource, Choice][] = [
    ['destination', choices.destinationThemeId],
    ['renderer', choices.rendererThemeId],
    ['playlist-item', choices.playlistItemThemeId],
    ['playlist', choices.playlistThemeId],
    ['slide', choices.slide?.themeRef?.themeId],
    ['file', choices.file?.themeId],
    ['global', choices.globalActiveThemeId],
  ]
  const exists = choices.themeExists ?? (() => true)
  for (const [source, themeId] of inOrder) if (themeId && exists(themeId)) return { themeId, source }
  return { themeId: null, source: 'program-default' }
}

const overrides: readonly ThemeSource[] = ['destination', 'renderer', 'playlist-item', 'playlist']
export const isDeliberateThemeOverride = (source: ThemeSource): boolean => overrides.includes(source)
