import Devices from '@mui/icons-material/Devices'
import Chip from '@mui/material/Chip'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { useMemo, useState } from 'react'
import { savingPorts } from '../../hooks/saving/savingPorts.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { sameFormat, type CanvasFormat } from '../../model/canvasFormats.ts'

interface FormatChoice extends Pick<CanvasFormat, 'id' | 'label' | 'shortLabel'> {
  /** A screen asks for it, and the file lacks it. */
  screenDemanded?: boolean
}
interface Props {
  formats: readonly FormatChoice[]
  value: string | undefined
  onChange: (formatId: string) => void
  ariaLabel?: string
}
const demandedText =
  'Requested by a configured output screen — not in this file. Preview is synthesized from the theme.'
const demandedLook = { borderStyle: 'dashed', '&.Mui-selected': { border: '1px solid', borderColor: 'info.main' } }

export function FormatSwitcherChips({ formats, value, onChange, ariaLabel = 'Active format' }: Props) {
  const [only, ...others] = formats
  if (!only) return null
  if (!others.length)
    return (
      <Chip
        size="small"
        variant="outlined"
        label={only.shortLabel || only.label}
        title={only.label}
        sx={{ justifySelf: 'start' }}
      />
    )
  return (
    <ToggleButtonGroup
      exclusive
      size="small"
      aria-label={ariaLabel}
      value={value}
      onChange={(_event, id: string | null) => id && onChange(id)}
      sx={{ flexWrap: 'wrap' }}
    >
      {formats.map(({ id, label, shortLabel, screenDemanded }) => (
        <ToggleButton
          key={id}
          value={id}
          title={screenDemanded ? `${label}. ${demandedText}` : label}
          aria-label={label}
          sx={{ px: 1, py: 0.25, gap: 0.5, ...(screenDemanded && demandedLook) }}
        >
          {shortLabel || label}
          {screenDemanded && <Devices sx={{ fontSize: 13 }} />}
        </ToggleButton>
      ))}
    </ToggleButtonGroup>
  )
}

/** In which format the slides beside a document are shown: one of the file's, or one that only a screen asks for. */
export function useShownFormat(): { chips: Props; demanded: CanvasFormat | null } {
  const own = useEditorStore((state) => state.availableFormats)
  const activeFormatId = useEditorStore((state) => state.activeFormatId)
  const workspace = useEditorStore((state) => state.ovcWorkspace)
  const [demandedId, setDemandedId] = useState<string | null>(null)
  const asked = useMemo(
    () =>
      workspace
        ? savingPorts.presenting.screenFormats(own).filter(({ id }) => !own.some((one) => sameFormat(one.id, id)))
        : [],
    [workspace, own],
  )
  const demanded = asked.find(({ id }) => id === demandedId) ?? null
  const onChange = (id: string) => {
    const isAsked = asked.some((one) => one.id === id)
    setDemandedId(isAsked ? id : null)
    if (!isAsked) void useEditorStore.getState().setActiveFormatId(id)
  }
  const formats = [...own, ...asked.map((format) => ({ ...format, screenDemanded: true }))]
  const value = demanded?.id ?? own.find(({ id }) => sameFormat(id, activeFormatId))?.id
  return { chips: { formats, value, onChange }, demanded }
}
