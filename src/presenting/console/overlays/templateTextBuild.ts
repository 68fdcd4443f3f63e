import { useEffect, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskSlide, TextBuildSpec } from '../../../model/records.ts'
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

export function useTemplateTextBuild({ themeRef }: HeskSlide, formatId: string): TextBuildSpec | undefined {
  const { themeId, templateSlideId } = (themeRef ?? {}) as { themeId?: string; templateSlideId?: string }
  const [build, setBuild] = useState<TextBuildSpec>()
  useEffect(() => {
    let isShown = true
    if (themeId && templateSlideId)
      void resolveTemplateTextBuild(themeId, templateSlideId, formatId).then((found) => isShown && setBuild(found))
    return () => void (isShown = false)
  }, [themeId, templateSlideId, formatId])
  return build
}

const lengthOf = (build: TextBuildSpec) => build['durationMs'] ?? build['duration'] ?? 0
export const overridesTemplate = (own: TextBuildSpec | undefined, template: TextBuildSpec | undefined): boolean =>
  Boolean(own?.type) &&
  own?.type !== 'none' &&
  (!template || own!.type !== template.type || lengthOf(own!) !== lengthOf(template))
