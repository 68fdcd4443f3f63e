import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useRef } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { StoreSlide } from '../model/records.ts'
import { toastService } from '../services/app/toastService.ts'
import { storeFileAsProjectAsset } from '../services/themes/themeAssets.ts'
import type { Theme, ThemeCover } from '../services/themes/themeRecords.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../ui/dialogs/buttons.tsx'
import { TemplateTile, useTemplates } from './TemplateTile.tsx'

interface TileProps {
  projectPath: string
  template: StoreSlide
  isChosen: boolean
  choose: () => void
}
const CoverSlideTile = ({ template, ...tile }: TileProps) => (
  <TemplateTile
    {...tile}
    template={template}
    label={`Use ${template.name ? `"${template.name}"` : 'this slide'} as the featured image`}
    testId="cover-slide-tile"
  />
)

/** What stands for a theme in every list: a picture, one of its slides, or its title page. */
export function ThemeCoverPicker({ theme, onClose }: { theme: Theme; onClose: () => void }) {
  const templates = useTemplates(theme, { all: true })
  const input = useRef<HTMLInputElement>(null)
  const { cover, projectPath, name } = theme
  const choose = async (next: ThemeCover | null) => {
    onClose()
    if (await useEditorStore.getState().setThemeCover(theme.id, next)) return
    toastService.error('The featured image could not be saved.')
  }
  const takePicture = async (file: File | undefined) => {
    if (!file) return
    try {
      const stored = await storeFileAsProjectAsset(projectPath, file)
      if (stored) await choose({ kind: 'image', assetHash: stored.hash })
    } catch (error) {
      console.error('[themes] the picture could not be stored', error)
      toastService.error('The picture could not be used.')
    }
  }
  return (
    <DialogFrame
      title="Featured image"
      onClose={onClose}
      maxWidth="sm"
      data-testid="theme-cover-picker"
      actions={
        <>
          <QuietButton disabled={!cover} onClick={() => void choose(null)}>
            Use default (title slide)
          </QuietButton>
          <Box sx={{ flex: 1 }} />
          <QuietButton onClick={onClose}>Close</QuietButton>
        </>
      }
    >
      <Typography color="text.secondary" sx={{ mb: 2 }}>{`What theme browsers show for ${name}.`}</Typography>
      <input
        ref={input}
        hidden
        type="file"
        accept="image/*"
        aria-label="Picture file"
        onChange={(event) => void takePicture(event.target.files?.[0])}
      />
      <Button variant="outlined" onClick={() => input.current?.click()}>
        Choose image…
      </Button>
      <Typography component="h3" sx={{ mt: 2.5, mb: 1, fontWeight: 600 }}>
        Use a slide
      </Typography>
      {templates?.length === 0 && <Typography color="text.secondary">No slides in this theme yet.</Typography>}
      <Box sx={{ display: 'grid', gap: 1, gridTemplateColumns: 'repeat(auto-fill, minmax(120px, 1fr))' }}>
        {templates?.map((template) => (
          <CoverSlideTile
            key={template.id}
            template={template}
            projectPath={projectPath}
            isChosen={cover?.kind === 'slide' && cover.slideId === template.id}
            choose={() => void choose({ kind: 'slide', slideId: template.id })}
          />
        ))}
      </Box>
    </DialogFrame>
  )
}
