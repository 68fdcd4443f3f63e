import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import InputBase from '@mui/material/InputBase'
import Tooltip from '@mui/material/Tooltip'
import { useRef, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { handleTitleRename, titleOf } from '../../projects/files/title.ts'

function TitleField({ title, close }: { title: string; close: () => void }) {
  const [text, setText] = useState(title)
  /** Enter closes the field, which then also loses the focus. */
  const isEnded = useRef(false)
  const end = (commits: boolean) => {
    if (isEnded.current) return
    isEnded.current = true
    close()
    if (commits) handleTitleRename(useEditorStore.getState, text)
  }
  return (
    <InputBase
      autoFocus
      value={text}
      inputProps={{ 'aria-label': 'Name', maxLength: 100 }}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setText(event.target.value)}
      onBlur={() => end(true)}
      onKeyDown={(event) => {
        if (event.key === 'Enter') end(true)
        if (event.key === 'Escape') end(false)
      }}
      sx={{
        width: 220,
        height: 28,
        px: 1,
        fontSize: 'var(--font-size-md)',
        bgcolor: 'var(--bg-elevated)',
        outline: '1px solid var(--accent-main)',
        borderRadius: 'var(--radius-sm)',
      }}
    />
  )
}

const saveTexts: Record<string, { text: string; color: string }> = {
  saving: { text: 'Saving…', color: 'var(--text-disabled)' },
  saved: { text: 'Saved', color: 'var(--text-disabled)' },
  error: { text: 'Not saved', color: 'var(--semantic-error)' },
}
const editedText = { text: 'Edited', color: 'var(--text-disabled)' }

/** Whether what is on the screen is also on the disk. */
function SaveState() {
  const status = useEditorStore((state) => state.saveStatus)
  const isDirty = useEditorStore((state) => state.isDirty && state.currentProjectId !== null)
  const problem = useEditorStore((state) => state.saveError)
  const shown = isDirty && status !== 'saving' && status !== 'error' ? editedText : saveTexts[status]
  return (
    <Box
      component="span"
      role="status"
      title={problem ?? undefined}
      sx={{ flexShrink: 0, '&:not(:empty)': { pr: 1 }, fontSize: 'var(--font-size-xs)', color: shown?.color }}
    >
      {shown?.text}
    </Box>
  )
}

export function DocumentTitle() {
  const title = useEditorStore((state) => titleOf(state).title)
  const isNamed = useEditorStore((state) => titleOf(state).isNamed)
  const [isEditing, setEditing] = useState(false)
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, minWidth: 0 }}>
      {isEditing ? (
        <TitleField title={title} close={() => setEditing(false)} />
      ) : (
        <Tooltip title={isNamed ? 'Rename' : ''}>
          <ButtonBase
            disableRipple
            disabled={!isNamed}
            aria-label={isNamed ? `Rename ${title}` : title}
            onClick={() => setEditing(true)}
            sx={{
              minWidth: 0,
              height: 28,
              px: 1,
              borderRadius: 'var(--radius-sm)',
              fontSize: 'var(--font-size-md)',
              fontWeight: 600,
              '&:hover': { bgcolor: 'var(--bg-elevated)' },
              '&:focus-visible': { outline: '2px solid var(--accent-main)' },
            }}
          >
            <Box component="span" sx={{ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}>
              {title}
            </Box>
          </ButtonBase>
        </Tooltip>
      )}
      <SaveState />
    </Box>
  )
}
