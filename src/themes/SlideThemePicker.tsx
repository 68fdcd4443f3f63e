import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Chip from '@mui/material/Chip'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { renderSlideWithTemplate } from '../hooks/themes/templatePictures.ts'
import { useSlideTheme } from '../hooks/themes/useSlideTheme.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { StoreSlide } from '../model/records.ts'
import type { Theme } from '../services/themes/themeRecords.ts'
import { MainButton, QuietButton } from '../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { Hint } from '../ui/fields/fieldLayout.tsx'
import { focusRing } from '../ui/fields/fieldLook.ts'
import { useTemplates } from './TemplateTile.tsx'
import { releasePicture, useThemeCoverUrls } from './useThemeCoverUrls.ts'

const { getState } = useEditorStore

/** By theme and template; null for one that could not be drawn. */
type Previews = Readonly<Record<string, string | null>>
const keyOf = (theme: Theme, template: StoreSlide) => `${theme.id}:${template.id}`

/** The slide as it was when the dialog opened, in one template after the other. */
function useSlideTemplatePreviews(
  slideId: string,
  theme: Theme | null,
  templates: readonly StoreSlide[] | null,
): Previews {
  const [slide] = useState(() => {
    getState().saveCurrentLayersToVariant()
    return getState().slides.find(({ id }) => id === slideId)
  })
  const [previews, setPreviews] = useState<Previews>({})
  const [made] = useState(() => new Map<string, string | null>())
  useEffect(() => {
    let isOver = false
    const run = async () => {
      for (const template of templates ?? []) {
        if (!slide || !theme || made.has(keyOf(theme, template))) continue
        const picture = await renderSlideWithTemplate(slide, theme, template).catch((error: unknown) =>
          console.warn('[useSlideTemplatePreviews] render failed', theme.id, template.id, error),
        )
        if (isOver) return
        made.set(keyOf(theme, template), picture ? URL.createObjectURL(picture) : null)
        setPreviews(Object.fromEntries(made))
      }
    }
    void run()
    return () => {
      isOver = true
    }
  }, [slide, theme, templates, made])
  useEffect(() => () => made.forEach((url) => url && releasePicture(url)), [made])
  return previews
}

interface CardProps {
  name: string
  /** Undefined while it is being drawn. */
  url: string | null | undefined
  badge: string | false
  isMarked: boolean
  onClick: () => void
}

const Card = ({ name, url, badge, isMarked, onClick }: CardProps) => (
  <ButtonBase
    aria-label={name}
    aria-pressed={isMarked}
    onClick={onClick}
    sx={{
      ...focusRing,
      display: 'block',
      textAlign: 'left',
      overflow: 'hidden',
      bgcolor: 'var(--bg-elevated)',
      border: `2px solid ${isMarked ? 'var(--accent-main)' : 'transparent'}`,
      borderRadius: 'var(--radius-lg)',
    }}
  >
    <Box
      style={{ backgroundImage: url ? `url("${url}")` : 'none' }}
      sx={{
        aspectRatio: '16 / 9',
        display: 'grid',
        placeItems: 'center',
        bgcolor: '#111',
        backgroundSize: 'cover',
        backgroundPosition: 'center',
      }}
    >
      {url === undefined && <CircularProgress size={20} aria-label={`Drawing ${name}`} />}
      {url === null && <Hint>preview unavailable</Hint>}
    </Box>
    {badge && <Chip size="small" color="primary" label={badge} sx={{ position: 'absolute', top: 6, right: 6 }} />}
    <Typography noWrap sx={{ px: 1, py: 0.5 }}>
      {name}
    </Typography>
  </ButtonBase>
)

const gridLook = { display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(180px, 1fr))', gap: 1.5 }

/** Dresses one slide in a template. It stays open, so that another one can be tried. */
export default function SlideThemePicker({ slideId, onClose }: { slideId: string; onClose: () => void }) {
  const themes = useEditorStore(
    useShallow((state) => state.themes.filter(({ projectPath, missing }) => projectPath && !missing)),
  )
  const current = useSlideTheme(slideId)
  const [chosenId, setChosenId] = useState(current?.id)
  const theme = themes.find(({ id }) => id === chosenId) ?? themes[0] ?? null
  const [isSwitching, setSwitching] = useState(false)
  const [applied, setApplied] = useState('')
  const covers = useThemeCoverUrls(isSwitching)
  const templates = useTemplates(theme)
  const previews = useSlideTemplatePreviews(slideId, theme, isSwitching ? null : templates)
  const chooseTheme = (id: string) => {
    setChosenId(id)
    setSwitching(false)
  }
  const templateCard = (template: StoreSlide) => {
    const key = keyOf(theme!, template)
    const apply = async () =>
      (await getState().applyTemplateToSlide(slideId, theme!.id, template.id)) && setApplied(key)
    return (
      <Card
        key={key}
        name={template.name || 'Untitled'}
        url={previews[key]}
        badge={applied === key && 'Applied'}
        isMarked={applied === key}
        onClick={() => void apply()}
      />
    )
  }
  return (
    <DialogFrame
      title={isSwitching ? 'Choose a theme' : (theme?.name ?? 'Change theme for this slide')}
      maxWidth="lg"
      onClose={onClose}
      actions={
        <>
          {themes.length > 1 && (
            <QuietButton onClick={() => setSwitching(!isSwitching)}>
              {isSwitching ? 'Back to templates' : 'Switch theme'}
            </QuietButton>
          )}
          <MainButton onClick={onClose}>Done</MainButton>
        </>
      }
    >
      {!theme && <Typography>No themes with templates are available.</Typography>}
      {theme && !isSwitching && !templates && <CircularProgress size={24} sx={{ m: 'auto' }} />}
      {!isSwitching && templates?.length === 0 && <Typography>This theme has no templates.</Typography>}
      <Box sx={gridLook}>
        {isSwitching
          ? themes.map(({ id, name }) => (
              <Card
                key={id}
                name={name}
                url={covers[id]}
                badge={id === current?.id && 'Current'}
                isMarked={id === theme?.id}
                onClick={() => chooseTheme(id)}
              />
            ))
          : templates?.map(templateCard)}
      </Box>
    </DialogFrame>
  )
}
