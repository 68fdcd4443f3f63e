import Box from '@mui/material/Box'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { audienceJoinSite } from '../../services/app/makerServices.ts'
import { inRow, Quiet } from '../panels/parts.tsx'
import { withoutScheme } from '../session/access.ts'

const titles: Partial<Record<string, [title: string, note?: string]>> = {
  starting: ['Starting a session…'],
  ending: ['Ending the session…'],
  error: ['Orvane connection problem', 'Reconnect from the Go Live panel, then arm this output.'],
}
const idle = ['No live session', 'Start one from the Go Live panel — this output needs a session to send to.'] as const

/** Why the phones' broadcast can or can't be switched on. */
export function OrvaneSessionStatus() {
  const status = useEditorStore((state) => state.ovStatus)
  const code = useEditorStore((state) => state.ovSession?.shortCode)
  const isLive = status === 'live' && code !== undefined
  const [title, note] = isLive
    ? [`Session ${code}`, `People join at ${withoutScheme(audienceJoinSite())} with this code.`]
    : (titles[status] ?? idle)
  const color = isLive || status === 'error' ? 'primary.main' : 'text.disabled'
  return (
    <div>
      <Box sx={{ ...inRow, fontSize: 13 }}>
        <Box sx={{ width: 8, height: 8, borderRadius: '50%', bgcolor: color }} />
        {title}
      </Box>
      {note && <Quiet>{note}</Quiet>}
    </div>
  )
}
