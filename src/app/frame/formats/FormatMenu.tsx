import Add from '@mui/icons-material/Add'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import { useState } from 'react'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { confirmService } from '../../../services/app/confirmService.ts'
import type { CanvasFormat } from '../../../model/canvasFormats.ts'
import { ChoiceMenu, ChoiceRows } from '../../../ui/menus/ChoiceMenu.tsx'
import { BroadcastMaskPicker } from './BroadcastMaskPicker.tsx'
import { CustomFormatDialog } from './CustomFormatDialog.tsx'
import { activeFormat, addAndShow, canTakeMask, formatNameProblem, formatsToAdd, pickFormat } from './formatChoice.ts'
import { FormatRow } from './FormatRow.tsx'
import { ReformatOptionsDialog } from './ReformatOptionsDialog.tsx'

const get = useEditorStore.getState

async function removeFormat({ id, label }: CanvasFormat): Promise<void> {
  const { activeFileId } = get()
  const isSure = await confirmService.confirm({
    title: `Delete ${label}?`,
    body: 'Every slide loses its layout for this format. The other formats stay as they are.',
    confirmLabel: 'Delete',
    confirmColor: 'error',
  })
  // A slow file may have opened behind the question, which was about the one before.
  if (isSure && get().activeFileId === activeFileId) get().removeFormat(id)
}

interface FormatListProps {
  pick: (format: CanvasFormat) => void
  ask: (step: Step) => void
  onClose: () => void
}
function FormatList({ pick, ask, onClose }: FormatListProps) {
  const formats = useEditorStore((state) => state.availableFormats)
  const active = useEditorStore(activeFormat)
  return (
    <>
      <ChoiceRows title="Formats of this presentation">
        {formats.map((format) => (
          <FormatRow
            key={format.id}
            format={format}
            isActive={format === active}
            pick={() => pick(format)}
            rename={format.isCustom ? (name) => get().renameFormat(format.id, name) : undefined}
            mask={canTakeMask(get(), format) ? () => ask({ kind: 'mask', format }) : undefined}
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
      </ChoiceRows>
      <Divider sx={{ my: 0.75 }} />
      <ChoiceRows title="Add a format">
        {formatsToAdd(formats).map((format) => (
          <FormatRow
            key={format.id}
            format={format}
            pick={() => pick(format)}
            adapt={() => ask({ kind: 'adapt', format })}
          />
        ))}
      </ChoiceRows>
      <Button startIcon={<Add />} onClick={() => ask({ kind: 'size' })} sx={{ m: 0.5, px: 1 }}>
        Other size…
      </Button>
    </>
  )
}

type Step = { kind: 'list' } | { kind: 'size' } | { kind: 'adapt' | 'mask'; format: CanvasFormat }

/** The formats of the presentation, and the ways to further ones. */
export function FormatMenu({ anchor, onClose }: { anchor: HTMLElement; onClose: () => void }) {
  const [step, setStep] = useState<Step>({ kind: 'list' })
  const pick = (format: CanvasFormat) => {
    const outcome = pickFormat(get, format)
    if (outcome === 'shown') onClose()
    else setStep({ kind: outcome === 'ask' ? 'adapt' : outcome, format })
  }
  if (step.kind === 'mask') {
    const clip = (mask: Layer) => {
      get().addFormat(step.format, false, { type: 'reflow' }, mask)
      void get().setActiveFormatId(step.format.id)
      onClose()
    }
    return <BroadcastMaskPicker open format={step.format} onClose={onClose} onSkip={onClose} onSelect={clip} />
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
    <ChoiceMenu name="Formats" anchor={anchor} onClose={onClose}>
      <FormatList pick={pick} ask={setStep} onClose={onClose} />
    </ChoiceMenu>
  )
}
