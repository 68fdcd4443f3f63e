import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { Suspense, useEffect, useId, useState, type KeyboardEvent } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ErrorBoundary } from '../../ui/errors/ErrorBoundary.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { listSections, type SettingsSection } from './sections.ts'

interface GroupProps {
  title: string
  sections: readonly SettingsSection[]
  activeId: string
  onSelect: (id: string) => void
}
function SettingsSectionGroup({ title, sections, activeId, onSelect }: GroupProps) {
  const titleId = useId()
  if (!sections.length) return null
  return (
    <Box role="group" aria-labelledby={titleId} sx={{ mb: 2 }}>
      <Typography
        id={titleId}
        variant="overline"
        component="h3"
        sx={{ px: 1.25, color: 'text.disabled', textTransform: 'uppercase' }}
      >
        {title}
      </Typography>
      {sections.map(({ id, label, Icon }) => (
        <ButtonBase
          key={id}
          aria-current={id === activeId ? 'page' : undefined}
          onClick={() => onSelect(id)}
          sx={{
            justifyContent: 'flex-start',
            gap: 1.25,
            width: '100%',
            height: 32,
            px: 1.25,
            borderRadius: 'var(--radius-md)',
            fontSize: 'var(--font-size-md)',
            color: 'text.secondary',
            '&:hover': { bgcolor: 'var(--bg-surface)' },
            '&:focus-visible': { outline: '2px solid var(--accent-hover)', outlineOffset: -2 },
            '&[aria-current]': { bgcolor: 'var(--accent-main)', color: '#0d1b2a', fontWeight: 600 },
          }}
        >
          <Icon sx={{ fontSize: 16 }} />
          {label}
        </ButtonBase>
      ))}
    </Box>
  )
}

/** Up and Down go through the list, as in a menu. */
function moveInList(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return
  const buttons = Array.from(event.currentTarget.querySelectorAll('button'))
  const next = buttons.at((buttons.indexOf(event.target as HTMLButtonElement) + step) % buttons.length)
  event.preventDefault()
  next?.focus()
}

const Waiting = () => (
  <Box sx={{ height: '100%', display: 'grid', placeItems: 'center' }}>
    <CircularProgress aria-label="Loading" size={24} />
  </Box>
)

/** Most people have no organisation, and come for something else. */
const firstShown = 'connections'

interface ContentProps {
  sections: readonly SettingsSection[]
  section: string | undefined
  onClose: () => void
}
function Content({ sections, section, onClose }: ContentProps) {
  const [chosenId, setChosenId] = useState(section ?? firstShown)
  const active = sections.find(({ id }) => id === chosenId) ?? sections[0]!
  const ofGroup = (group: SettingsSection['group']) => sections.filter((one) => one.group === group)
  const group = { activeId: active.id, onSelect: setChosenId }
  return (
    <>
      <Box
        component="nav"
        aria-label="Sections"
        onKeyDown={moveInList}
        sx={{ width: 208, flexShrink: 0, overflowY: 'auto', px: 1.5, borderRight: '1px solid var(--border-default)' }}
      >
        <SettingsSectionGroup title="App" sections={ofGroup('app')} {...group} />
        <SettingsSectionGroup title="Project" sections={ofGroup('project')} {...group} />
      </Box>
      <Box component="section" aria-label={active.label} sx={{ flex: 1, minWidth: 0, overflowY: 'auto', px: 3, pb: 3 }}>
        <Typography variant="h4" component="h3" sx={{ mb: 1.5 }}>
          {active.label}
        </Typography>
        <ErrorBoundary key={active.id} componentName={`the ${active.label} settings`}>
          <Suspense fallback={<Waiting />}>
            <active.Panel onClose={onClose} />
          </Suspense>
        </ErrorBoundary>
      </Box>
    </>
  )
}

interface Props {
  /** Shown first. */
  section?: string
  onClose: () => void
}
export function SettingsModal({ section, onClose }: Props) {
  const [sections, setSections] = useState<SettingsSection[] | null>(null)
  // One of them is about the open project.
  const projectPath = useEditorStore((state) => state.currentProjectPath)
  useEffect(() => {
    void listSections().then(setSections)
  }, [projectPath])
  return (
    <DialogFrame title="Settings" isBare onClose={onClose} maxWidth={false} paperSx={{ width: 900, height: 740, m: 3 }}>
      <Box sx={{ display: 'flex', flex: 1, minHeight: 0 }}>
        {sections ? <Content sections={sections} section={section} onClose={onClose} /> : <Waiting />}
      </Box>
    </DialogFrame>
  )
}
