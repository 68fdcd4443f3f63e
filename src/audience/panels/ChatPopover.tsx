import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import { useState, type PointerEvent } from 'react'
import { IconAction } from '../../presenting/console/forAudience/index.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { AudienceChatPanel } from './AudienceChatPanel.tsx'
import { useChatPopover } from './dialogRequests.ts'
import { inRow } from './parts.tsx'

interface ChatSize {
  w: number
  h: number
}
const sizeKey = 'ovChatPopoverSize'
const limits = { w: [280, 720], h: [220, 900] } as const
const clamp = (value: number, [least, most]: readonly [number, number]) => Math.min(most, Math.max(least, value))
const look = {
  position: 'fixed',
  right: 12,
  bottom: 44,
  zIndex: 30,
  display: 'flex',
  flexDirection: 'column',
  maxWidth: 'calc(100vw - 24px)',
  maxHeight: 'calc(100vh - 56px)',
  p: 1,
  bgcolor: 'background.paper',
  border: '1px solid var(--border-strong)',
  borderRadius: 'var(--radius-lg)',
  boxShadow: 8,
}

/** The audience's chat beside whatever else is open. It grows to the left and up, and at first leaves the tabs in sight. */
export function ChatPopover() {
  const [size, setSize] = useState<ChatSize>(() => readLocal(sizeKey) ?? { w: 320, h: 250 })
  const [grabbed, grab] = useState<(ChatSize & { x: number; y: number }) | null>(null)
  const resize = ({ clientX, clientY }: PointerEvent) => {
    if (!grabbed) return
    const next = {
      w: clamp(grabbed.w + grabbed.x - clientX, limits.w),
      h: clamp(grabbed.h + grabbed.y - clientY, limits.h),
    }
    setSize(next)
    writeLocal(sizeKey, next)
  }
  return (
    <Box component="section" aria-label="Chat" style={{ width: size.w, height: size.h }} sx={look}>
      <Box
        role="separator"
        aria-label="Resize chat"
        onPointerDown={({ currentTarget, pointerId, clientX, clientY }) => {
          currentTarget.setPointerCapture(pointerId)
          grab({ ...size, x: clientX, y: clientY })
        }}
        onPointerMove={resize}
        onLostPointerCapture={() => grab(null)}
        sx={{
          position: 'absolute',
          top: 0,
          left: 0,
          width: 16,
          height: 16,
          cursor: 'nwse-resize',
          touchAction: 'none',
        }}
      />
      <Box sx={{ ...inRow, justifyContent: 'space-between', pl: 1, fontWeight: 700, fontSize: 13 }}>
        Chat
        <IconAction label="Close chat" Icon={Close} onClick={() => useChatPopover.setState({ isOpen: false })} />
      </Box>
      <Box sx={{ flex: 1, minHeight: 0 }}>
        <AudienceChatPanel />
      </Box>
    </Box>
  )
}
