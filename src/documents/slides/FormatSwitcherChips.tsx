import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { sameFormat } from '../../services/projectFolder/model/canvasFormats.ts'

/** Which of the presentation's formats its slides are shown in; nothing where it has only one. */
export function FormatSwitcherChips() {
  const formats = useEditorStore((state) => state.availableFormats)
  const value = useEditorStore((state) => formats.find(({ id }) => sameFormat(id, state.activeFormatId))?.id)
  if (formats.length < 2) return null
  const choose = (_event: unknown, id: string | null) => {
    if (id) void useEditorStore.getState().setActiveFormatId(id)
  }
  return (
    <ToggleButtonGroup
      exclusive
      size="small"
      aria-label="Active format"
      value={value}
      onChange={choose}
      sx={{ flexWrap: 'wrap' }}
    >
      {formats.map(({ id, label, ratio }) => (
        <ToggleButton key={id} value={id} title={label} aria-label={label} sx={{ px: 1, py: 0.25 }}>
          {ratio || label}
        </ToggleButton>
      ))}
    </ToggleButtonGroup>
  )
}
