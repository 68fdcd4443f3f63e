import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControl from '@mui/material/FormControl'
import FormControlLabel from '@mui/material/FormControlLabel'
import FormLabel from '@mui/material/FormLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import { useEffect, useState } from 'react'
import { confirmService } from '../../services/app/confirmService.ts'
import { coverLayouts } from '../../services/packs/video/coverLayouts.ts'
import { drawCover, generatePackCover, readCover } from './packCover.ts'
import { currentPlan, editCover, runStep } from './publisherActions.ts'
import { usePublisher } from './publisherState.ts'

/** Read anew after each piece of work. */
function useCoverPicture(isBusy: boolean): string | undefined {
  const [picture, setPicture] = useState<string>()
  useEffect(() => {
    if (isBusy) return
    const leaving = new AbortController()
    const show = async ({ outputDir } = currentPlan()) => {
      const hasCover = (await readCover(outputDir)) !== null
      usePublisher.setState({ hasCover })
      const blob = hasCover && (await drawCover(outputDir, 'webp', 0.5))
      if (!blob || leaving.signal.aborted) return
      const address = URL.createObjectURL(blob)
      leaving.signal.addEventListener('abort', () => URL.revokeObjectURL(address))
      setPicture(address)
    }
    show().catch((error: unknown) => console.warn('[cover] it could not be shown:', error))
    return () => leaving.abort()
  }, [isBusy])
  return picture
}

const generate = (layoutId: string) =>
  runStep('Generating…', () => generatePackCover(currentPlan().outputDir, layoutId))
async function regenerate(layoutId: string): Promise<void> {
  const body = 'Regenerating will replace your edits to cover.hesk with a fresh layout. This cannot be undone.'
  if (
    await confirmService.confirm({ title: 'Regenerate cover?', body, confirmLabel: 'Replace', confirmColor: 'warning' })
  )
    await generate(layoutId)
}

export function PackCoverStep() {
  const { work, highResPoster, hasCover } = usePublisher()
  const [layoutId, setLayoutId] = useState('grid')
  const isBusy = work !== null
  const picture = useCoverPicture(isBusy)
  return (
    <>
      <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 400px', alignItems: 'start', gap: 3 }}>
        <FormControl component="fieldset">
          <FormLabel component="legend">Cover layout</FormLabel>
          <RadioGroup value={layoutId} onChange={(_event, id) => setLayoutId(id)}>
            {coverLayouts.map(({ id, name }) => (
              <FormControlLabel key={id} value={id} label={name} control={<Radio size="small" />} />
            ))}
          </RadioGroup>
          <Box sx={{ display: 'flex', gap: 1, mt: 2 }}>
            {hasCover && (
              <Button variant="outlined" disabled={isBusy} onClick={() => void editCover()}>
                Edit design
              </Button>
            )}
            <Button
              variant={hasCover ? 'text' : 'contained'}
              disabled={isBusy}
              onClick={() => void (hasCover ? regenerate : generate)(layoutId)}
            >
              {hasCover ? 'Regenerate' : 'Generate cover'}
            </Button>
          </Box>
        </FormControl>
        <Box
          sx={{
            aspectRatio: '16 / 9',
            overflow: 'hidden',
            borderRadius: 'var(--radius-lg)',
            bgcolor: 'var(--bg-default)',
          }}
        >
          {picture && (
            <img src={picture} alt="The cover" style={{ width: '100%', height: '100%', objectFit: 'contain' }} />
          )}
        </Box>
      </Box>
      <FormControlLabel
        label="High-res poster (3840×2160 PNG instead of 1920×1080 WebP)"
        control={
          <Checkbox
            size="small"
            checked={highResPoster}
            onChange={(_event, isOn) => usePublisher.setState({ highResPoster: isOn })}
          />
        }
      />
    </>
  )
}
