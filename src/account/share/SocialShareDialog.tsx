import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { PlatformRows, type ShareActions, type ShareResult } from './PlatformRows.tsx'
import { shareFormats, shareQualities, useSharePicture } from './useSharePicture.ts'

const { getState } = useEditorStore
const close = () => getState().closeShareModal()
const done = (message: string): ShareResult => ({ severity: 'success', message })

const copyPicture = (picture: Blob) => navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
/** Some systems take only one kind at a time. */
const copyWithCaption = (picture: Blob, caption: string) =>
  navigator.clipboard
    .write([new ClipboardItem({ 'image/png': picture, 'text/plain': new Blob([caption], { type: 'text/plain' }) })])
    .then(() => done('Image and caption copied!'))
    .catch(() => copyPicture(picture).then(() => done('Image copied to clipboard!')))

/** A link can't carry a picture into a mail. */
async function writeEmail(picture: Blob, caption: string): Promise<ShareResult> {
  await copyPicture(picture)
  window.open(`mailto:?body=${encodeURIComponent(caption)}`)
  return done('Image copied to clipboard! Paste it into your email.')
}

function CopyButtons({ picture, caption, run }: ShareActions) {
  const ways: [string, (blob: Blob) => Promise<ShareResult>][] = [
    ['Copy image', (blob) => copyPicture(blob).then(() => done('Image copied to clipboard!'))],
    ['Copy image and caption', (blob) => copyWithCaption(blob, caption)],
    ['Email', (blob) => writeEmail(blob, caption)],
  ]
  return (
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
      {ways.map(([label, act]) => (
        <Button
          key={label}
          variant="outlined"
          disabled={!picture}
          onClick={() => run(() => act(picture!), 'Failed to copy image')}
        >
          {label}
        </Button>
      ))}
    </Box>
  )
}

interface ChoiceProps {
  label: string
  options: readonly { id: string; label: string }[]
  value: string
  choose: (id: string) => void
}
const Choice = ({ label, options, value, choose }: ChoiceProps) => (
  <TextField select fullWidth label={label} value={value} onChange={(event) => choose(event.target.value)}>
    {options.map((option) => (
      <MenuItem key={option.id} value={option.id}>
        {option.label}
      </MenuItem>
    ))}
  </TextField>
)

function Outcome({ result: { severity, message, postUrl } }: { result: ShareResult }) {
  const view = postUrl && (
    <Button color="inherit" size="small" onClick={() => openWebAddress(postUrl)}>
      View post
    </Button>
  )
  return (
    <Alert severity={severity} action={view} sx={{ flex: 1, py: 0 }}>
      {message}
    </Alert>
  )
}

function useShareRun() {
  const [result, setResult] = useState<ShareResult | 'busy' | null>(null)
  const run: ShareActions['run'] = (action, failure) => {
    // Not by disabling the buttons: the pressed one would lose the keyboard's focus.
    if (result === 'busy') return
    setResult('busy')
    action().then(setResult, (error: unknown) => setResult({ severity: 'error', message: errorText(error, failure) }))
  }
  return { isBusy: result === 'busy', result: result === 'busy' ? null : result, run }
}

const frame = {
  display: 'grid',
  placeItems: 'center',
  height: 340,
  p: 1.5,
  borderRadius: 'var(--radius-lg)',
  bgcolor: 'var(--bg-default)',
}

/** The slide on the canvas as a picture for social media. */
export function SocialShareDialog() {
  const caption = useEditorStore((state) => state.shareCaption)
  const formatId = useEditorStore((state) => state.shareAspectRatio)
  const [qualityId, setQualityId] = useState('normal')
  const { blob, url, error } = useSharePicture(formatId, qualityId)
  const { result, isBusy, run } = useShareRun()
  const actions = { run, picture: blob, caption }
  return (
    <DialogFrame
      title="Share"
      onClose={close}
      maxWidth="md"
      contentSx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 400px) minmax(0, 1fr)', gap: 3 }}
      actions={
        <>
          {result && <Outcome result={result} />}
          {isBusy && <CircularProgress size={18} aria-label="Working" />}
          <QuietButton onClick={close}>Close</QuietButton>
        </>
      }
    >
      <Box sx={frame}>
        {url && <img src={url} alt="What is shared" style={{ maxWidth: '100%', maxHeight: 316 }} />}
        {!url &&
          (error ? (
            <Alert severity="error">{error}</Alert>
          ) : (
            <CircularProgress size={24} aria-label="Drawing the picture" />
          ))}
      </Box>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', alignContent: 'start', gap: 1.5, pt: 1 }}>
        <Box sx={{ display: 'flex', gap: 1.5 }}>
          <Choice
            label="Format"
            options={shareFormats}
            value={formatId}
            choose={(id) => getState().setShareAspectRatio(id)}
          />
          <Choice label="Quality" options={shareQualities} value={qualityId} choose={setQualityId} />
        </Box>
        <TextField
          autoFocus
          multiline
          rows={3}
          label="Caption"
          value={caption}
          onChange={(event) => getState().setShareCaption(event.target.value)}
        />
        <CopyButtons {...actions} />
        <PlatformRows {...actions} />
      </Box>
    </DialogFrame>
  )
}
