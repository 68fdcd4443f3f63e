import { useEffect, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ensureFontReady, loadBundledFonts } from '../../services/fonts/fontReadiness.ts'
import { isWebFontLoaded, loadWebFont } from '../../services/fonts/webFonts.ts'
import { wantedFaces, type WantedFace } from './fontRequests.ts'

const requested = new Set<string>()

async function loadFamily(family: string, faces: readonly WantedFace[]): Promise<void> {
  if (requested.has(family) || isWebFontLoaded(family)) return
  requested.add(family)
  const weights = faces.map(({ weight }) => Number(weight)).filter(Boolean)
  try {
    await loadWebFont(family, Array.from(new Set([400, 700, ...weights])))
  } catch (error) {
    console.warn(`[FontPreloader] Failed to load "${family}":`, error)
  }
}

/** Faces that became ready in this window; text that was drawn before they came must be laid out again. */
const ready = new Set<string>()
async function loadFaces(faces: ReadonlyMap<string, WantedFace>): Promise<Set<string>> {
  const all = Array.from(faces.values())
  const families = Array.from(new Set(all.map(({ family }) => family)))
  await Promise.all(
    families.map((family) =>
      loadFamily(
        family,
        all.filter((face) => face.family === family),
      ),
    ),
  )
  const fresh = Array.from(faces).filter(([key]) => !ready.has(key))
  const answers = await Promise.all(
    fresh.map(async ([key, { family, weight, style }]) => {
      if (!(await ensureFontReady(family, weight, style))) return []
      ready.add(key)
      return [family]
    }),
  )
  return new Set(answers.flat())
}

/** Loads the fonts of the open slide. Answers how often it had to have the slide drawn again. */
function useFontPreloader(): number {
  const [redraws, setRedraws] = useState(0)
  // Most edits change no font: the text stays equal, and nothing runs.
  const keys = useEditorStore((state) => Array.from(wantedFaces(state.layers).keys()).toSorted().join('\n'))
  useEffect(() => {
    let isMounted = true
    void loadFaces(wantedFaces(useEditorStore.getState().layers)).then((families) => {
      if (!isMounted || families.size === 0) return
      useEditorStore.getState().autoFitTextLayers(families)
      useEditorStore.setState((state) => ({ renderVersion: state.renderVersion + 1 }))
      setRedraws((count) => count + 1)
    })
    return () => {
      isMounted = false
    }
  }, [keys])
  return redraws
}
const quietMs = 2000

export function FontPreloader(): null {
  useFontPreloader()
  useEffect(() => {
    // What the open slide needs comes first, and the first screen before either.
    const timer = setTimeout(() => void loadBundledFonts(), quietMs)
    return () => clearTimeout(timer)
  }, [])
  return null
}
