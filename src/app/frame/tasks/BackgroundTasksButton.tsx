import CloudSync from '@mui/icons-material/CloudSyncOutlined'
import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect, useMemo } from 'react'
import type { BackgroundTask } from '../../../hooks/editorStore/backgroundTasksSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { onKeys } from '../../../ui/keys/keyRouter.ts'
import { BackgroundTaskRow } from './BackgroundTaskRow.tsx'

const dismissalMs = 8000
const isRunning = (task: BackgroundTask) => task.status === 'running'

/** Running tasks first, the latest first among each. */
const sortTasks = (tasks: Record<string, BackgroundTask>): BackgroundTask[] =>
  Object.values(tasks).toSorted((a, b) => Number(isRunning(b)) - Number(isRunning(a)) || b.startedAt - a.startedAt)

const setOpen = (isOpen: boolean) => useEditorStore.getState().setBackgroundTasksPanelOpen(isOpen)
const close = () => setOpen(false)

function useDismissal(tasks: BackgroundTask[]): void {
  useEffect(() => {
    const ended = tasks.filter((task) => !isRunning(task) && task.finishedAt !== undefined)
    const timers = ended.map(({ id, finishedAt }) =>
      setTimeout(() => useEditorStore.getState().clearTask(id), Math.max(0, finishedAt! + dismissalMs - Date.now())),
    )
    return () => timers.forEach(clearTimeout)
  }, [tasks])
}

function Panel({ tasks }: { tasks: BackgroundTask[] }) {
  const store = useEditorStore.getState()
  useEffect(() => onKeys('overlay', (event) => event.key === 'Escape' && (close(), true)), [])
  return (
    <Box
      role="region"
      aria-label="Background tasks"
      onClick={(event) => event.stopPropagation()}
      sx={{
        position: 'absolute',
        top: 'calc(100% + 6px)',
        right: 0,
        zIndex: 'modal',
        width: 360,
        maxHeight: 420,
        overflowY: 'auto',
        bgcolor: 'var(--bg-paper)',
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-lg)',
        boxShadow: 'var(--shadow-dropdown)',
      }}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', pl: 2, pr: 1, py: 0.75 }}>
        <Typography variant="subtitle1" sx={{ flex: 1 }}>
          Background tasks
        </Typography>
        <IconButton size="small" aria-label="Close tasks panel" onClick={close}>
          <Close sx={{ fontSize: 16 }} />
        </IconButton>
      </Box>
      {tasks.map((task) => (
        <BackgroundTaskRow
          key={task.id}
          task={task}
          onCancel={() => store.cancelTask(task.id)}
          onDismiss={() => store.clearTask(task.id)}
        />
      ))}
    </Box>
  )
}

/** There only while a task is. */
export function BackgroundTasksButton() {
  const activeTasks = useEditorStore((state) => state.activeTasks)
  const isOpen = useEditorStore((state) => state.backgroundTasksPanelOpen)
  const tasks = useMemo(() => sortTasks(activeTasks), [activeTasks])
  useDismissal(tasks)
  if (tasks.length === 0) return null
  const running = tasks.filter(isRunning).length
  const title = running ? `${running} task${running === 1 ? '' : 's'} running` : 'Background tasks'
  return (
    <Box sx={{ position: 'relative' }}>
      <Tooltip title={isOpen ? '' : title}>
        <Button
          size="small"
          aria-label={title}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          startIcon={running ? <CircularProgress size={14} color="inherit" /> : <CloudSync />}
          sx={{
            minWidth: 0,
            px: 1,
            color: running ? 'primary.main' : 'text.secondary',
            ...(isOpen && { bgcolor: 'var(--bg-surface)' }),
          }}
        >
          {running || tasks.length}
        </Button>
      </Tooltip>
      {isOpen && <Panel tasks={tasks} />}
    </Box>
  )
}
