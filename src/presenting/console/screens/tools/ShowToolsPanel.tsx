import Close from '@mui/icons-material/Close'
import PlayArrow from '@mui/icons-material/PlayArrow'
import Replay from '@mui/icons-material/Replay'
import Stop from '@mui/icons-material/Stop'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { useEffect, useState, type ReactNode } from 'react'
import type { RemoteMacro, RemoteMessage } from '../../../../services/presentationSystems/records.ts'
import {
  ctrlClearLayer,
  ctrlClearMessage,
  ctrlClearProp,
  ctrlTimerOperation,
  ctrlTriggerLook,
  ctrlTriggerMacro,
  ctrlTriggerMessage,
  ctrlTriggerProp,
  readShowTools,
  type ShowTools,
} from '../../tools/showTools.ts'
import { caption, IconAction, oneLine } from '../controls.tsx'

const REFRESH_MS = 1000
const row = { display: 'flex', alignItems: 'center', gap: 0.5, fontSize: 13 }
const lineButton = { flex: 1, minWidth: 0, justifyContent: 'start', color: 'text.primary' }

/** The other program tells nothing of its timers and props by itself: it is asked while they are in sight. */
export function useShowTools(): Partial<ShowTools> | null {
  const [tools, setTools] = useState<Partial<ShowTools> | null>(null)
  useEffect(() => {
    let isShown = true
    let timer: ReturnType<typeof setTimeout> | undefined
    const read = async (names?: (keyof ShowTools)[]) => {
      const lists = await readShowTools(names)
      if (!isShown) return
      setTools((before) => ({ ...before, ...lists }))
      const moving = names ?? (['timers', 'props'] as const).filter((name) => lists[name]?.length)
      if (moving.length) timer = setTimeout(() => void read(moving), REFRESH_MS)
    }
    void read()
    return () => {
      isShown = false
      clearTimeout(timer)
    }
  }, [])
  return tools
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <Box component="section" aria-label={title} sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 0.5 }}>
    <Box component="h3" sx={{ ...caption, m: 0, mt: 0.5 }}>
      {title}
    </Box>
    {children}
  </Box>
)

const clockText = (seconds: number) =>
  [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':')
const timerButtons = [
  ['start', 'Start', PlayArrow],
  ['stop', 'Stop', Stop],
  ['reset', 'Reset', Replay],
] as const

const TimersSection = ({ timers }: Pick<ShowTools, 'timers'>) => (
  <Section title="Timers">
    {timers.map(({ id, name, elapsedTime = 0 }) => (
      <Box key={id} sx={row}>
        <Box sx={{ ...oneLine, flex: 1 }}>{name}</Box>
        <Box sx={{ fontVariantNumeric: 'tabular-nums' }}>{clockText(elapsedTime)}</Box>
        {timerButtons.map(([op, tip, Icon]) => (
          <IconAction
            key={op}
            label={`${tip} ${name}`}
            tip={tip}
            Icon={Icon}
            onClick={() => void ctrlTimerOperation(id, op)}
          />
        ))}
      </Box>
    ))}
  </Section>
)

function Message({ message: { id, name, tokens } }: { message: RemoteMessage }) {
  const [typed, setTyped] = useState<Record<string, string>>({})
  return (
    <>
      <Box sx={row}>
        <Box sx={{ ...oneLine, flex: 1 }}>{name}</Box>
        <Button size="small" aria-label={`Show ${name}`} onClick={() => void ctrlTriggerMessage(id, typed)}>
          Show
        </Button>
        <Button size="small" color="inherit" aria-label={`Hide ${name}`} onClick={() => void ctrlClearMessage(id)}>
          Hide
        </Button>
      </Box>
      {tokens.map((token) => (
        <TextField
          key={token.name}
          size="small"
          placeholder={token.name}
          value={typed[token.name] ?? token.value}
          onChange={({ target }) => setTyped({ ...typed, [token.name]: target.value })}
          slotProps={{ htmlInput: { 'aria-label': `${token.name} of ${name}` } }}
        />
      ))}
    </>
  )
}
const MessagesSection = ({ messages }: Pick<ShowTools, 'messages'>) => (
  <Section title="Messages">
    {messages.map((message) => (
      <Message key={message.id} message={message} />
    ))}
  </Section>
)

function MacroButton({ macro: { id, name, color } }: { macro: RemoteMacro }) {
  const channels = color && [color.red, color.green, color.blue].map((channel) => Math.round(channel * 255))
  const tint = channels ? `rgb(${channels.join(' ')})` : '#2196f3'
  return (
    <Button
      size="small"
      title={name}
      onClick={() => void ctrlTriggerMacro(id)}
      sx={{
        color: 'text.primary',
        border: `1px solid ${tint}`,
        bgcolor: `color-mix(in srgb, ${tint} 25%, transparent)`,
      }}
    >
      <Box component="span" sx={oneLine}>
        {name}
      </Box>
    </Button>
  )
}

const PropLines = ({ props }: Pick<ShowTools, 'props'>) =>
  props.map(({ id, name, isActive }) => (
    <Box key={id} sx={row}>
      <Button
        size="small"
        aria-pressed={isActive}
        sx={{ ...lineButton, ...(isActive && { color: 'success.main' }) }}
        onClick={() => void ctrlTriggerProp(id)}
      >
        {name}
      </Button>
      {isActive && (
        <IconAction label={`Clear ${name}`} tip="Clear prop" Icon={Close} onClick={() => void ctrlClearProp(id)} />
      )}
    </Box>
  ))

const QuickActionsSection = ({ looks, props, macros }: Pick<ShowTools, 'looks' | 'props' | 'macros'>) => (
  <Section title="Quick Actions">
    <Box sx={row}>
      {['slide', 'media', 'props', 'audio'].map((layer) => (
        <Button
          key={layer}
          size="small"
          variant="outlined"
          aria-label={`Clear the ${layer} layer`}
          sx={{ flex: 1, minWidth: 0, textTransform: 'capitalize' }}
          onClick={() => void ctrlClearLayer(layer)}
        >
          {layer}
        </Button>
      ))}
    </Box>
    {looks.length > 0 && <Box sx={caption}>Looks</Box>}
    {looks.map(({ id, name }) => (
      <Button key={id} size="small" sx={lineButton} onClick={() => void ctrlTriggerLook(id)}>
        {name}
      </Button>
    ))}
    {props.length > 0 && <Box sx={caption}>Props</Box>}
    <PropLines props={props} />
    {macros.length > 0 && <Box sx={caption}>Macros</Box>}
    <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, minmax(0, 1fr))', gap: 0.5 }}>
      {macros.map((macro) => (
        <MacroButton key={macro.id} macro={macro} />
      ))}
    </Box>
  </Section>
)

/** The timers, messages and quick actions of the presentation program that is connected. */
export function ShowToolsPanel() {
  const tools = useShowTools()
  if (!tools) return null
  const { timers = [], messages = [], looks = [], props = [], macros = [] } = tools
  const hasActions = looks.length + props.length + macros.length > 0
  if (!timers.length && !messages.length && !hasActions)
    return <Box sx={caption}>The connected program named no timers, messages or macros.</Box>
  return (
    <Box sx={{ display: 'grid', gap: 1 }}>
      {timers.length > 0 && <TimersSection timers={timers} />}
      {messages.length > 0 && <MessagesSection messages={messages} />}
      {hasActions && <QuickActionsSection looks={looks} props={props} macros={macros} />}
    </Box>
  )
}
