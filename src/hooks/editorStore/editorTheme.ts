import { resolveThemeForContent } from '../../model/themeResolution.ts'
import { activeThemeId } from './ports.ts'
import type { EditorState } from './state.ts'

/** The theme of the slide on the canvas. */
export function resolveEditorThemeId(state: EditorState): string | null {
  const { themes } = state
  return resolveThemeForContent({
    slide: state.slides.find(({ id }) => id === state.activeSlideId) ?? null,
    file: state.files.find(({ id }) => id === state.activeFileId) ?? null,
    globalActiveThemeId: activeThemeId(state),
    // An empty list means that the themes aren't loaded yet, not that all are gone.
    ...(themes.length > 0 && { themeExists: (id: string) => themes.some((theme) => theme.id === id) }),
  }).themeId
}
