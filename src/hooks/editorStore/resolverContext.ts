import type { ResolverContext } from '../../fills/resolveValue.ts'
import { defaultThemeMode } from '../../fills/swatches.ts'
import { resolveEditorThemeId } from './editorTheme.ts'
import type { EditorState } from './state.ts'

let inputs: readonly unknown[] = []
let context: ResolverContext = {}

/**
 * What references of the open project's layers are looked up in. The same object as long as nothing in it changed: whoever
 * draws compares it.
 */
export function buildResolverContext(state: EditorState): ResolverContext {
  const {
    activeBrandId,
    brandSnapshots,
    swatches,
    themeSwatchTables,
    activeThemeMode,
    activeLanguageCode,
    activeSlideId,
  } = state
  const primaryLanguage =
    state.slides.find((slide) => slide.id === activeSlideId)?.primaryLanguage || activeLanguageCode
  const themeId = resolveEditorThemeId(state)
  const now = [
    swatches,
    activeThemeMode,
    activeLanguageCode,
    primaryLanguage,
    themeId,
    activeBrandId,
    brandSnapshots,
    themeSwatchTables,
  ]
  if (now.length === inputs.length && now.every((value, index) => value === inputs[index])) return context
  inputs = now
  const brandContext = {
    activeBrandId,
    brandSwatches: state.brandSwatches(),
    brandKits: Object.fromEntries(brandSnapshots.map((brand) => [brand.brandId, brand.brandMeta?.kit])),
  }
  context = {
    activeLanguage: activeLanguageCode,
    primaryLanguage,
    projectSwatches: swatches,
    ...(activeThemeMode !== defaultThemeMode && { activeMode: activeThemeMode }),
    activeThemeId: themeId,
    themeSwatches: themeSwatchTables,
    ...brandContext,
  }
  return context
}
