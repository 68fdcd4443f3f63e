import { loadProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import Box from '@mui/material/Box'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import LinearProgress from '@mui/material/LinearProgress'
import { useEffect, useMemo, useState } from 'react'
import { updateThemeBrandAction } from '../../hooks/themes/updateThemeStyle.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { SwatchMap } from '../../services/projectFolder/project/swatchesFile.ts'
import { loadThemeSwatches } from '../../services/themes/themeProjectService.ts'
import {
  applyBrandToSlides,
  deriveThemeStyle,
  styleSwatchOf,
  type ThemeLook,
} from '../../services/themes/themeStyle.ts'
import { editThemeInDesigner, told } from '../themeActions.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { StylePreview } from './StylePreview.tsx'
import { ThemeSetupStep } from './ThemeSetupStep.tsx'
import { ThemeStyleKnobs } from './ThemeStyleKnobs.tsx'

const get = useEditorStore.getState
const shownRoles = ['title', 'lyrics', 'scripture']

interface LoadedTheme extends ThemeLook {
  id: string
  projectPath: string
  /** The templates that the preview shows. */
  samples: StoreSlide[]
  swatches: SwatchMap
}
async function loadTheme(id: string): Promise<LoadedTheme> {
  const { projectPath, brand = {} } = get().getThemeById(id)!
  const [slides, swatches] = await Promise.all([loadProjectSlides(projectPath), loadThemeSwatches(projectPath)])
  const typical = shownRoles.flatMap((role) => slides.find((one) => one.designRole === role && !one.tier) ?? [])
  const samples = [...new Set([...typical, ...slides])].slice(0, shownRoles.length)
  return { id, projectPath, samples, swatches, brand, style: deriveThemeStyle(slides, swatches) }
}

function KnobsStep({ theme, onClose }: { theme: LoadedTheme; onClose: () => void }) {
  const [look, setLook] = useState<ThemeLook>({ brand: theme.brand, style: theme.style })
  const [isBusy, setBusy] = useState(false)
  const { slides } = useMemo(() => applyBrandToSlides(theme.samples, look, theme), [theme, look])
  const save = (then: () => unknown) => {
    setBusy(true)
    told('The theme could not be saved.', () => updateThemeBrandAction(get, theme.id, look)).then(then, () =>
      setBusy(false),
    )
  }
  return (
    <>
      <DialogContent sx={{ display: 'grid', gridTemplateColumns: '340px 1fr', gap: 3, pt: 0 }}>
        <ThemeStyleKnobs look={look} onChange={setLook} isLinked={!!styleSwatchOf(theme.swatches, 'text')} />
        <Box
          sx={{
            position: 'sticky',
            top: 0,
            alignSelf: 'start',
            display: 'grid',
            gap: 1,
            gridTemplateColumns: '1fr 1fr',
            '& > :first-of-type': { gridColumn: '1 / -1' },
          }}
        >
          {slides.map((slide) => (
            <StylePreview key={slide.id} slide={slide} projectPath={theme.projectPath} />
          ))}
        </Box>
      </DialogContent>
      <DialogActions>
        <QuietButton disabled={isBusy} sx={{ mr: 'auto' }} onClick={() => save(() => editThemeInDesigner(theme.id))}>
          Edit in Designer →
        </QuietButton>
        <QuietButton onClick={onClose}>Cancel</QuietButton>
        <MainButton disabled={isBusy} onClick={() => save(onClose)}>
          Save
        </MainButton>
      </DialogActions>
    </>
  )
}

/** A theme's colours, fonts and text settings. Without a theme, it first makes one from another. */
export function ThemeStyleModal({ themeId: given, onClose }: { themeId: string | undefined; onClose: () => void }) {
  const [themeId, setThemeId] = useState(given)
  const [theme, setTheme] = useState<LoadedTheme | null>(null)
  useEffect(() => {
    if (themeId) told('The theme could not be read.', () => loadTheme(themeId)).then(setTheme, onClose)
  }, [themeId, onClose])
  return (
    <DialogFrame title={given ? 'Edit Theme' : 'New Theme'} isBare maxWidth={themeId ? 'md' : 'sm'} onClose={onClose}>
      {!themeId && <ThemeSetupStep onCreated={setThemeId} onClose={onClose} />}
      {themeId &&
        (theme ? <KnobsStep theme={theme} onClose={onClose} /> : <LinearProgress aria-label="Reading the theme" />)}
    </DialogFrame>
  )
}
