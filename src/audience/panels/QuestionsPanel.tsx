import Check from '@mui/icons-material/Check'
import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { IconAction } from '../../presenting/console/forAudience/index.ts'
import type { QuestionItem } from '../../services/orvane/client/index.ts'
import { InspectorCheckbox } from '../../ui/fields/InspectorCheckbox.tsx'
import { ovModerateQuestion } from '../interaction/moderation.ts'
import { isSessionLive } from '../session/access.ts'
import { SenderLine } from './AudienceChatPanel.tsx'
import { bareList, inRow, playerName, Problem, Quiet, stacked, useCall } from './parts.tsx'

const card = {
  px: 1,
  py: 0.5,
  fontSize: 13,
  border: '1px solid var(--border-subtle)',
  borderRadius: 'var(--radius-md)',
  overflowWrap: 'anywhere',
}

function QuestionModerationRow({
  item,
  call: { isBusy, run },
}: {
  item: QuestionItem
  call: ReturnType<typeof useCall>
}) {
  const [showsName, setShowsName] = useState(item.showName ?? true)
  const decide = (action: 'approve' | 'dismiss') => () =>
    void run(() => ovModerateQuestion(item.eventId, action, showsName))
  return (
    <Box component="li" sx={card}>
      <SenderLine name={playerName(item)} at={item.submittedAt} isFlagged={Boolean(item.flag)} />
      {item.text ?? '(removed)'}
      <Box sx={inRow}>
        <Box sx={{ mr: 'auto' }}>
          <InspectorCheckbox
            label="Show name"
            title="Show the author's name when approved"
            checked={showsName}
            onChange={setShowsName}
          />
        </Box>
        <IconAction label="Dismiss" Icon={Close} disabled={isBusy} onClick={decide('dismiss')} />
        <IconAction label="Approve" Icon={Check} color="primary" disabled={isBusy} onClick={decide('approve')} />
      </Box>
    </Box>
  )
}

/** What the audience asks. An approved question goes on the screens. */
export function QuestionsPanel() {
  const pending = useEditorStore((state) => state.ovQuestionQueue).filter(({ status }) => status === 'pending')
  const current = useEditorStore((state) => state.ovCurrentQuestion)
  const isLive = useEditorStore(isSessionLive)
  const call = useCall()
  return (
    <Box sx={stacked}>
      <Problem>{call.error}</Problem>
      {current && (
        <Box sx={{ ...card, ...inRow, borderColor: 'error.main' }}>
          <Box sx={{ flex: 1 }}>
            <Quiet>On screen{current.authorName && ` · ${current.authorName}`}</Quiet>
            {current.text}
          </Box>
          <Button
            size="small"
            aria-label="Clear question"
            disabled={call.isBusy}
            onClick={() => void call.run(() => ovModerateQuestion(current.eventId, 'clear'))}
          >
            Clear
          </Button>
        </Box>
      )}
      <Box component="ul" sx={bareList}>
        {pending.map((item) => (
          <QuestionModerationRow key={item.eventId} item={item} call={call} />
        ))}
      </Box>
      {!pending.length && !current && (
        <Quiet>{isLive ? 'Questions from the audience will appear here' : 'Questions come in during a session'}</Quiet>
      )}
    </Box>
  )
}
