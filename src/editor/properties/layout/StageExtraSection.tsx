import { loadProjectSlides } from '../../../services/projectFolder/project/folderReaders.ts'
import Box from '@mui/material/Box'
import { useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { withFileMutation } from '../../../hooks/editorStore/withFileMutation.ts'
import { useSlideTheme } from '../../../hooks/themes/useSlideTheme.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Theme } from '../../../services/themes/themeRecords.ts'
import { SelectField } from '../../../ui/fields/SelectField.tsx'

interface StageExtraOption {
  projectId: string
  fileId: string
  slideId: string
  name: string
}

const { getState } = useEditorStore

async function stageExtrasOf(
  { id: projectId, name: themeName, projectPath }: Theme,
  isOwn: boolean,
): Promise<StageExtraOption[]> {
  const slides = projectPath ? await loadProjectSlides(projectPath).catch(() => []) : []
  return slides
    .filter(({ stageOnly, variants }) => stageOnly && Object.keys(variants).length > 0)
    .map(({ id: slideId, fileId = '', name }, index) => ({
      projectId,
      fileId,
      slideId,
      name: `${name || `Stage Extra ${index + 1}`}${isOwn ? '' : ` · ${themeName}`}`,
    }))
}

/** The layouts for stage screens alone, of the slide's theme and of those that such screens are set to. */
function useStageExtraOptions(slideId: string): readonly StageExtraOption[] {
  const own = useSlideTheme(slideId)
  const others = useEditorStore(
    useShallow(({ themes, ovcWorkspace }) =>
      themes.filter(
        ({ id }) => id !== own?.id && ovcWorkspace?.destinations.some(({ opts }) => opts['stageThemeId'] === id),
      ),
    ),
  )
  const [options, setOptions] = useState<readonly StageExtraOption[]>([])
  useEffect(() => {
    let isCurrent = true
    const loading = [...(own ? [own] : []), ...others].map((theme) => stageExtrasOf(theme, theme === own))
    void Promise.all(loading).then((lists) => isCurrent && setOptions(lists.flat()))
    return () => {
      isCurrent = false
    }
  }, [own, others])
  return options
}

/** What the people on stage see while this slide is on. */
export function StageExtraSection({ slideId }: { slideId: string }) {
  const options = useStageExtraOptions(slideId)
  const chosen = useEditorStore(({ slides }) => slides.find(({ id }) => id === slideId)?.stageTemplateRef) as
    | Partial<StageExtraOption>
    | undefined
  if (!options.length && !chosen) return null
  const keyOf = (one: Partial<StageExtraOption>) => `${one.projectId}/${one.slideId}`
  const choose = (key: string) => {
    const { name: _shown, ...reference } = options.find((one) => keyOf(one) === key) ?? {}
    withFileMutation(getState, getState().activeFileId, 'Change stage layout', () =>
      getState().updateSlide(slideId, { stageTemplateRef: key ? reference : undefined }),
    )
  }
  return (
    <Box sx={{ p: 1.5, borderBottom: '1px solid var(--border-default)' }}>
      <SelectField
        label="Stage layout"
        value={chosen ? keyOf(chosen) : ''}
        placeholder="Of another theme"
        options={[['', 'Automatic'], ...options.map((one) => [keyOf(one), one.name] as const)]}
        onChange={choose}
      />
    </Box>
  )
}
