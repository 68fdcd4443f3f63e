import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import Popover from '@mui/material/Popover'
import Typography from '@mui/material/Typography'
import { useState, type KeyboardEvent, type ReactNode } from 'react'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { confirmService } from '../../../services/app/confirmService.ts'
import type { CanvasFormat } from '../../../services/projectFolder/model/canvasFormats.ts'
import { CustomFormatDialog } from './CustomFormatDialog.tsx'
import { activeFormat, addAndShow, formatNameProblem, formatsToAdd, pickFormat } from './formatChoice.ts'
import { FormatRow } from './FormatRow.tsx'
import { ReformatOptionsDialog } from './ReformatOptionsDialog.tsx'

const get = useEditorStore.getState

/** Up and down between the rows, besides Tab. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return
  const rows = Array.from(event.currentTarget.querySelectorAll<HTMLElement>('[data-format-row]'))
  rows.at((rows.indexOf(document.activeElement as HTMLElement) + step) % rows.length)?.focus()
  event.preventDefault()
}

async function removeFormat({ id, label }: CanvasFormat): Promise<void> {
  const isSure = await confirmService.confirm({
    title: `Delete ${label}?`,
    body: 'Every slide loses its layout for this format. The other formats stay as they are.',
    confirmLabel: 'Delete',
    confirmColor: 'error',
  })
  if (isSure) get().removeFormat(id)
}

const Rows = ({ title, children }: { title: string; children: ReactNode }) => (
  <>
    <Typography
      component="h2"
      variant="caption"
      sx={{ display: 'block', px: 1.5, pt: 1, pb: 0.5, color: 'var(--text-secondary)', fontWeight: 600 }}
    >
      {title}
    </Typography>
    <Box component="ul" aria-label={title} sx={{ listStyle: 'none', m: 0, p: 0 }}>
      {children}
    </Box>
  </>
)

interface FormatListProps {
  pick: (format: CanvasFormat) => void
  askForSize: () => void
  onClose: () => void
}
function FormatList({ pick, askForSize, onClose }: FormatListProps) {
  const formats = useEditorStore((state) => state.availableFormats)
  const active = useEditorStore(activeFormat)
  return (
    <Box onKeyDown={moveFocus}>
      <Rows title="Formats of this presentation">
        {formats.map((format) => (
          <FormatRow
            key={format.id}
            format={format}
            isActive={format === active}
            pick={() => pick(format)}
            rename={format.isCustom ? (name) => get().renameFormat(format.id, name) : undefined}
            nameProblem={(name) => formatNameProblem(formats, format.id, name)}
            remove={
              formats.length > 1
                ? () => {
                    onClose()
                    void removeFormat(format)
                  }
                : undefined
            }
          />
        ))}
      </Rows>
      <Divider sx={{ my: 0.75 }} />
      <Rows title="Add a format">
        {formatsToAdd(formats).map((format) => (
          <FormatRow key={format.id} format={format} pick={() => pick(format)} />
        ))}
      </Rows>
      <Button startIcon={<Add />} onClick={askForSize} sx={{ m: 0.5, px: 1 }}>
        Other size…
      </Button>
    </Box>
  )
}

type Step = { kind: 'list' } | { kind: 'size' } | { kind: 'adapt'; format: CanvasFormat }

/** The formats of the presentation, and the ways to further ones. */
export function FormatMenu({ anchor, onClose }: { anchor: HTMLElement; onClose: () => void }) {
  const [step, setStep] = useState<Step>({ kind: 'list' })
  const pick = (format: CanvasFormat) => {
    if (pickFormat(get, format) === 'ask') setStep({ kind: 'adapt', format })
    else onClose()
  }
  if (step.kind === 'size') return <CustomFormatDialog onClose={onClose} onPick={pick} />
  if (step.kind === 'adapt')
    return (
      <ReformatOptionsDialog
        open
        onClose={onClose}
        source={{ label: activeFormat(get())?.label ?? 'Now', ...getActiveCanvasSize(get()) }}
        target={step.format}
        onApply={(options) => addAndShow(get, step.format, options)}
      />
    )
  return (
    <Popover
      open
      anchorEl={anchor}
      onClose={onClose}
      transitionDuration={0}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
      slotProps={{
        paper: {
          role: 'dialog',
          'aria-label': 'Formats',
          sx: {
            mt: 0.5,
            width: 280,
            pb: 0.5,
            border: '1px solid var(--border-default)',
            borderRadius: 'var(--radius-lg)',
            boxShadow: 'var(--shadow-dropdown)',
          },
        },
      }}
    >
      <FormatList pick={pick} askForSize={() => setStep({ kind: 'size' })} onClose={onClose} />
    </Popover>
  )
}
