import VideocamOutlined from '@mui/icons-material/VideocamOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Popover from '@mui/material/Popover'
import { useState, type FormEvent } from 'react'
import type { NdiOptions } from '../../../../../bridge/areas/outputs.ts'
import { CommitTextField } from '../../../../ui/fields/CommitTextField.tsx'
import { Hint } from '../../../../ui/fields/fieldLayout.tsx'
import { FrameRateField } from '../encoding/recordFields.tsx'
import { useDestinations } from '../outputs/useRenderSourceRows.ts'
import { fieldsOf, NotedSwitch, type KindProps } from './kindFields.tsx'

function WebcamHint() {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const title = 'Use this output as a webcam'
  return (
    <div>
      <Button
        size="small"
        startIcon={<VideocamOutlined />}
        aria-haspopup="dialog"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        Use as webcam
      </Button>
      <Popover
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
        slotProps={{ paper: { role: 'dialog', 'aria-label': title, sx: { width: 340, p: 2, fontSize: 13 } } }}
      >
        <b>{title}</b>
        <Box component="ol" sx={{ my: 1, pl: 2.5 }}>
          <li>Install NDI Tools on the computer that runs the call.</li>
          <li>Start its webcam tool and choose this output’s source name.</li>
          <li>In Zoom, Meet or Teams, pick the NDI camera.</li>
        </Box>
        <Hint>
          NDI Tools is a free download from ndi.video. For a camera with no extra software, add a Virtual Camera
          destination instead.
        </Hint>
      </Popover>
    </div>
  )
}

export function NdiDestinationSettings({ destination }: KindProps) {
  const fields = fieldsOf<NdiOptions>(destination)
  const { sourceName = '', alpha = false } = fields.opts
  const [typed, setTyped] = useState<string | null>(null)
  const plain = (name: unknown) => String(name).trim().toLowerCase()
  const isTaken = useDestinations().some(
    ({ id, kind, opts }) =>
      kind === 'ndi' && id !== destination.id && plain(opts['sourceName']) === plain(typed ?? sourceName),
  )
  return (
    <>
      <div
        onInput={({ target }: FormEvent) => setTyped((target as HTMLInputElement).value)}
        onBlur={() => setTyped(null)}
      >
        <CommitTextField
          label="Source name"
          value={sourceName}
          onChange={(name) => name.trim() && fields.change({ sourceName: name.trim() })}
        />
      </div>
      <Hint isWarning={isTaken}>
        {isTaken
          ? 'Another NDI output already uses this name — receivers won’t be able to tell them apart.'
          : 'What other apps (ProPresenter, OBS, vMix) see this source as. Re-arm to apply.'}
      </Hint>
      <FrameRateField {...fields} />
      <Hint>Higher costs more CPU and network bandwidth. Re-arm to apply.</Hint>
      <NotedSwitch
        label="Transparent background"
        note={`${alpha ? 'Sends alpha — receivers key the text over their own video.' : 'Sends an opaque picture.'} Re-arm to apply.`}
        checked={alpha}
        onChange={(isOn) => fields.change({ alpha: isOn })}
      />
      <WebcamHint />
    </>
  )
}
