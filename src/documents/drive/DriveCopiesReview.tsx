import CloudOutlined from '@mui/icons-material/CloudOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { convertDriveCopyToLink, keepDriveCopy, reasonOf, type DriveCopyCandidate } from './driveCopies.ts'

type Action = (candidate: DriveCopyCandidate) => Promise<unknown>
const documents = (count: number) => `${count} document${count === 1 ? '' : 's'}`
/** Answers why it failed; null when it didn't. */
const failureOf = (action: Action, candidate: DriveCopyCandidate) => action(candidate).then(() => null, reasonOf)

const convert: Action = async (candidate) => {
  const reason = await failureOf(convertDriveCopyToLink, candidate)
  if (reason) toastService.error(`Couldn't convert "${candidate.name}" — ${reason}. Keep it here instead.`)
  else toastService.success(`"${candidate.name}" is now linked to Drive.`)
}
const keep: Action = async (candidate) => {
  const reason = await failureOf(keepDriveCopy, candidate)
  if (reason) toastService.error(`Couldn't update "${candidate.name}" — ${reason}.`)
  else toastService.success(`"${candidate.name}" is now a plain local document.`)
}
const remove: Action = async ({ id, name }) => {
  const body = 'This removes the local copy on this computer. The original in Google Drive is untouched.'
  if (
    !(await confirmService.confirm({ title: `Delete "${name}"?`, body, confirmLabel: 'Delete', confirmColor: 'error' }))
  )
    return
  useEditorStore.getState().deleteFile(id)
  toastService.success(`"${name}" deleted.`)
}

async function forAll(action: Action, candidates: readonly DriveCopyCandidate[]) {
  const skipped: string[] = []
  for (const candidate of candidates) {
    const reason = await failureOf(action, candidate)
    if (reason) skipped.push(`"${candidate.name}" (${reason})`)
  }
  return { done: candidates.length - skipped.length, skipped }
}
async function convertAll(candidates: readonly DriveCopyCandidate[], project: string): Promise<void> {
  const { done, skipped } = await forAll(convertDriveCopyToLink, candidates)
  if (skipped.length) toastService.warning(`Converted ${done}; kept ${skipped.length} — ${skipped.join(', ')}.`)
  else toastService.success(`Converted ${documents(done)} in ${project}.`)
}
async function keepAll(candidates: readonly DriveCopyCandidate[], project: string): Promise<void> {
  const { done, skipped } = await forAll(keepDriveCopy, candidates)
  if (skipped.length) toastService.warning(`Kept ${done}; ${skipped.length} could not be read.`)
  else toastService.success(`Kept ${documents(done)} in ${project} as local files.`)
}

/** The copies in one project. */
export interface DriveCopyGroup {
  projectName: string
  candidates: readonly DriveCopyCandidate[]
}
const row = { display: 'flex', alignItems: 'center', gap: 0.5, minHeight: 36 }
function Candidates({ projectName: project, candidates, onChanged }: DriveCopyGroup & { onChanged: () => void }) {
  const [running, setRunning] = useState<string | null>(null)
  const button = (label: string, key: string, run: () => Promise<unknown>, color: 'error' | 'primary' = 'primary') => {
    const start = async () => {
      setRunning(key)
      await run()
      setRunning(null)
      onChanged()
    }
    return (
      <Button size="small" color={color} disabled={running !== null} onClick={start} sx={{ flex: 'none' }}>
        {label}
      </Button>
    )
  }
  return (
    <>
      <Box sx={{ ...row, mt: 1.5, borderBottom: 1, borderColor: 'divider' }}>
        <Typography variant="subtitle2" noWrap sx={{ flex: 1 }}>{`${project} (${candidates.length})`}</Typography>
        {button('Keep all', `keep-all:${project}`, () => keepAll(candidates, project))}
        {button('Convert all', `convert-all:${project}`, () => convertAll(candidates, project))}
      </Box>
      {candidates.map((one) => (
        <Box key={one.id} sx={row}>
          <Typography noWrap sx={{ flex: 1 }}>
            {one.name}
          </Typography>
          {running === one.id ? (
            <CircularProgress size={18} aria-label="Working" />
          ) : (
            <>
              {button('Delete', one.id, () => remove(one), 'error')}
              {button('Keep here', one.id, () => keep(one))}
              {button('Convert to a link', one.id, () => convert(one))}
            </>
          )}
        </Box>
      ))}
    </>
  )
}

interface ReviewProps {
  open: boolean
  groups: readonly DriveCopyGroup[]
  onClose: () => void
  /** After each action. */
  onChanged: () => void
}
export function DriveCopiesReviewDialog({ open, groups, onClose, onChanged }: ReviewProps) {
  const count = groups.reduce((sum, { candidates }) => sum + candidates.length, 0)
  return (
    <DialogFrame
      open={open}
      title="Documents copied from Google Drive"
      onClose={onClose}
      maxWidth="sm"
      actions={<QuietButton onClick={onClose}>Close</QuietButton>}
    >
      <Typography sx={{ color: 'text.secondary' }}>
        {`Earlier versions of Hesk Editor saved a copy of every Google Doc you opened. Hesk Editor now links to Drive instead. Here’s what’s on this computer${count ? ` (${count})` : ''}.`}
      </Typography>
      {groups.map(
        (group) =>
          group.candidates.length > 0 && <Candidates key={group.projectName} {...group} onChanged={onChanged} />,
      )}
      {!count && <Typography sx={{ mt: 2 }}>Everything here has been decided.</Typography>}
    </DialogFrame>
  )
}

interface BannerProps {
  candidates: readonly DriveCopyCandidate[]
  onChanged: () => void
}
/** Says that the project holds copies of Google Docs, and lets the person decide about each. */
export function DriveCopiesBanner({ candidates, onChanged }: BannerProps) {
  const [isOpen, setOpen] = useState(false)
  const projectName = useEditorStore((state) => state.currentProjectName ?? '')
  return (
    <>
      {candidates.length > 0 && (
        <Button
          variant="outlined"
          color="inherit"
          startIcon={<CloudOutlined />}
          onClick={() => setOpen(true)}
          sx={{ borderColor: 'divider' }}
        >
          {`${documents(candidates.length)} copied from Drive — review`}
        </Button>
      )}
      <DriveCopiesReviewDialog
        open={isOpen}
        groups={[{ projectName, candidates }]}
        onClose={() => setOpen(false)}
        onChanged={onChanged}
      />
    </>
  )
}
