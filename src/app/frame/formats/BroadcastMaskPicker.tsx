import CheckCircle from '@mui/icons-material/CheckCircle'
import Crop from '@mui/icons-material/Crop'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Skeleton from '@mui/material/Skeleton'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { buildBroadcastMaskLayers, readMaskShape } from '../../../layers/broadcastMask.ts'
import { createShapeLayer, createTextLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import type { CanvasFormat } from '../../../model/canvasFormats.ts'
import { laidOutHeight } from '../../../services/content/textEngine.ts'
import { renderPreviewWithTimeout } from '../../../previews/contentPreviews.ts'
import {
  loadBroadcastMaskEntries,
  maskKinds,
  type BroadcastMaskEntry,
} from '../../../services/themes/broadcastMasks.ts'
import { MainButton, QuietButton } from '../../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../../ui/dialogs/DialogFrame.tsx'
import { Section } from '../../../ui/dialogs/Section.tsx'

/** A slide in the window, with the dark ground standing for the camera's picture. */
function previewOf({ mask, name, slideId }: BroadcastMaskEntry, format: CanvasFormat): Promise<string | null> {
  const canvasSize = { width: format.width, height: format.height }
  const ground = { ...createShapeLayer(0, 0, 'rect', [], '#3157a8'), ...canvasSize }
  const words = createTextLayer(0, 0, 'Your slide', [ground], '#ffffff')
  const title = {
    ...words,
    width: 900,
    height: 200,
    text: { ...words.text!, fontSize: 140, fontWeight: 700, align: 'center', verticalAlign: 'middle' as const },
  }
  const layers = buildBroadcastMaskLayers(
    [ground, title],
    readMaskShape(mask.layer, canvasSize, name),
    format,
    `preview-${slideId}`,
    laidOutHeight,
  )
  return renderPreviewWithTimeout(
    { layers, canvasSize, backgroundColor: '#0d0d0d' },
    { sizePx: 360, timeoutMs: 30_000 },
  )
}

/** Null while they are read. */
function useMasks(format: CanvasFormat): { entries: BroadcastMaskEntry[] | null; previews: Record<string, string> } {
  const themes = useEditorStore((state) => state.themes)
  const languageCode = useEditorStore((state) => state.activeLanguageCode || 'en')
  const [entries, setEntries] = useState<BroadcastMaskEntry[] | null>(null)
  const [previews, setPreviews] = useState<Record<string, string>>({})
  useEffect(() => {
    let isWanted = true
    const load = async () => {
      const found = await loadBroadcastMaskEntries(themes, format.id, format, languageCode).catch(() => [])
      if (isWanted) setEntries(found)
      for (const entry of found) {
        const picture = isWanted && (await previewOf(entry, format))
        if (picture && isWanted) setPreviews((known) => ({ ...known, [entry.key]: picture }))
      }
    }
    void load()
    return () => void (isWanted = false)
  }, [themes, format, languageCode])
  return { entries, previews }
}

interface CardProps {
  entry: BroadcastMaskEntry
  format: Size
  preview: string | undefined
  isPicked: boolean
  onPick: () => void
}
export function BroadcastMaskCard({ entry, format, preview, isPicked, onPick }: CardProps) {
  const { x, y, width, height, frame } = entry.mask.layer
  const share = (length: number, whole: number) => `${Math.max(0, (length / whole) * 100)}%`
  const outline = {
    left: share(x, format.width),
    top: share(y, format.height),
    width: share(width, format.width),
    height: share(height, format.height),
  }
  return (
    <ButtonBase
      aria-label={entry.name}
      aria-pressed={isPicked}
      focusRipple
      onClick={onPick}
      sx={{
        display: 'block',
        minWidth: 0,
        p: 0.5,
        textAlign: 'left',
        borderRadius: 2,
        border: `2px solid ${isPicked ? 'var(--accent-main)' : 'var(--border-default)'}`,
      }}
    >
      <Box
        sx={{
          position: 'relative',
          aspectRatio: `${format.width} / ${format.height}`,
          bgcolor: '#0d0d0d',
          overflow: 'hidden',
          borderRadius: 1,
        }}
      >
        {preview ? (
          <Box component="img" src={preview} alt="" sx={{ width: '100%', display: 'block' }} />
        ) : (
          <Skeleton variant="rectangular" animation="wave" height="100%" />
        )}
        <Box
          sx={{
            position: 'absolute',
            ...outline,
            boxSizing: 'border-box',
            border: '1px dashed #fffa',
            borderRadius: frame?.cornerRadius ? '4px' : 0,
          }}
        />
        {isPicked && (
          <CheckCircle
            color="primary"
            sx={{ position: 'absolute', top: 4, right: 4, bgcolor: '#fff', borderRadius: '50%', fontSize: 20 }}
          />
        )}
      </Box>
      <Typography noWrap variant="body2" sx={{ mt: 0.5 }}>
        {entry.name}
      </Typography>
      <Typography noWrap variant="caption" component="div" color="textSecondary">
        {entry.themeName}
      </Typography>
    </ButtonBase>
  )
}

interface Props {
  open: boolean
  format: CanvasFormat
  onClose: () => void
  onSelect: (mask: Layer) => void
  onSkip: () => void
}
/** The window of the camera's picture that a broadcast shows its slides in. */
export function BroadcastMaskPicker({ open, format, onClose, onSelect, onSkip }: Props) {
  const { entries, previews } = useMasks(format)
  const [pickedKey, setPickedKey] = useState('')
  const picked = entries?.find(({ key }) => key === pickedKey)
  const groups = maskKinds
    .map((group) => ({ ...group, own: entries?.filter(({ kind }) => kind === group.kind) ?? [] }))
    .filter(({ own }) => own.length)
  return (
    <DialogFrame
      {...{ open, onClose }}
      title="Select Broadcast Mask Template"
      Icon={Crop}
      maxWidth="md"
      top={
        <Typography color="textSecondary">{`${format.label} format added. Pick a mask as a starting point — your content is clipped to it — or skip to keep the full frame.`}</Typography>
      }
      contentSx={{ maxHeight: 420, display: 'grid', gap: 2 }}
      actions={
        <>
          <QuietButton onClick={onSkip}>Skip (No Mask)</QuietButton>
          <MainButton disabled={!picked} onClick={() => onSelect(picked!.mask.layer)}>
            Use This Mask
          </MainButton>
        </>
      }
    >
      {!entries && <CircularProgress aria-label="Loading masks" sx={{ m: 'auto' }} />}
      {groups.map(({ kind, label, own }) => (
        <Section key={kind} title={label}>
          <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(160px, 1fr))', gap: 1.5 }}>
            {own.map((entry) => (
              <BroadcastMaskCard
                key={entry.key}
                {...{ entry, format }}
                preview={previews[entry.key]}
                isPicked={entry === picked}
                onPick={() => setPickedKey(entry.key)}
              />
            ))}
          </Box>
        </Section>
      ))}
    </DialogFrame>
  )
}
