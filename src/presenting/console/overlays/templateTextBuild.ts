import { useEffect, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskSlide, StoredTextBuild } from '../../../model/records.ts'
import { loadProjectSlides } from '../../../services/projectFolder/project/folderReaders.ts'

/** The text animation of the theme's template that an overlay was made from. */
async function resolveTemplateTextBuild(themeId: string, templateSlideId: string, formatId: string) {
  const projectPath = useEditorStore.getState().getThemeById(themeId)?.projectPath
  try {
    const template = projectPath
      ? (await loadProjectSlides(projectPath)).find(({ id }) => id === templateSlideId)
      : undefined
    const build = template && pickVariantEntry(template, formatId)?.[1].textBuild
    return build?.type ? build : undefined
  } catch (error) {
    console.warn('[resolveTemplateTextBuild] failed to read the theme template', error)
    return undefined
  }
}

export function useTemplateTextBuild({ themeRef }: HeskSlide, formatId: string): StoredTextBuild | undefined {
  const { themeId, templateSlideId } = (themeRef ?? {}) as { themeId?: string; templateSlideId?: string }
  const [build, setBuild] = useState<StoredTextBuild>()
  useEffect(() => {
    let isShown = true
    if (themeId && templateSlideId)
      void resolveTemplateTextBuild(themeId, templateSlideId, formatId).then((found) => isShown && setBuild(found))
    return () => void (isShown = false)
  }, [themeId, templateSlideId, formatId])
  return build
}

const lengthOf = (build: StoredTextBuild) => build['durationMs'] ?? build['duration'] ?? 0
export const overridesTemplate = (own: StoredTextBuild | undefined, template: StoredTextBuild | undefined): boolean =>
  Boolean(own?.type) &&
  own?.type !== 'none' &&
  (!template || own!.type !== template.type || lengthOf(own!) !== lengthOf(template))
