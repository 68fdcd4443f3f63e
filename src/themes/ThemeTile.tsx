import EditOutlined from '@mui/icons-material/EditOutlined'
import StarOutlined from '@mui/icons-material/StarOutlined'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import { useState } from 'react'
import type { Theme } from '../services/themes/themeRecords.ts'
import { OptionsMenu, type MenuOption } from '../ui/menus/OptionsMenu.tsx'
import { ThemeChooserCard } from './ChooserCards.tsx'
import { removalWording } from './themeActions.ts'

export type ThemeTileActions = Record<
  'onSetDefault' | 'onApply' | 'onEdit' | 'onDuplicate' | 'onDelete',
  (themeId: string) => void
>
interface Props {
  theme: Theme
  cover: string | undefined
  /** It is the global theme. */
  hero: boolean
  actions: ThemeTileActions
  presentationName: string | undefined
  presentationDisabledReason: string | undefined
}

const overPicture = { color: '#fff', bgcolor: 'rgba(0, 0, 0, 0.6)', '&:hover': { bgcolor: '#000' } }

export function ThemeTile({ theme, cover, hero, actions, presentationName, presentationDisabledReason }: Props) {
  const { id, name, readOnly, missing } = theme
  const [place, setPlace] = useState<{ left: number; top: number } | null>(null)
  const [edit, use] = [() => actions.onEdit(id), () => actions.onSetDefault(id)]
  const [editLabel, useLabel] = [`Edit ${name} in Designer`, `Switch global theme to ${name}`]
  const entries: MenuOption[] = [
    { label: hero ? 'Already the global theme' : 'Switch global theme to this', act: use, isDisabled: hero || missing },
    { label: 'Edit in Designer', act: edit, isDisabled: missing, endsGroup: true },
    {
      label: presentationName ? `Apply to "${presentationName}"` : 'Apply to this presentation',
      note: presentationDisabledReason ?? 'Re-styles every slide',
      act: () => actions.onApply(id),
      isDisabled: presentationDisabledReason !== undefined || missing,
      endsGroup: true,
    },
    { label: 'Duplicate', act: () => actions.onDuplicate(id), isDisabled: missing },
    {
      label: readOnly ? 'Delete (built-in)' : removalWording(theme).label,
      act: () => actions.onDelete(id),
      isDisabled: readOnly,
      isRisky: !readOnly,
    },
  ]
  return (
    <>
      <Box
        onContextMenu={(event) => {
          event.preventDefault()
          setPlace({ left: event.clientX, top: event.clientY })
        }}
        sx={{
          position: 'relative',
          minWidth: 0,
          borderRadius: 'var(--radius-lg)',
          outline: hero ? '1px solid var(--accent-main)' : 'none',
          '&:hover .tools, &:focus-within .tools': { opacity: 1 },
        }}
      >
        <ThemeChooserCard
          theme={theme}
          coverUrl={cover}
          isSelected={false}
          label={hero ? editLabel : useLabel}
          onClick={hero ? edit : use}
        />
        {hero && <Chip size="small" color="primary" label="Active" sx={{ position: 'absolute', top: 6, left: 6 }} />}
        <Box className="tools" sx={{ position: 'absolute', top: 6, right: 6, display: 'flex', gap: 0.5, opacity: 0 }}>
          <Tooltip title="Edit in Designer">
            <IconButton size="small" aria-label={editLabel} onClick={edit} sx={overPicture}>
              <EditOutlined fontSize="small" />
            </IconButton>
          </Tooltip>
          {!hero && (
            <Tooltip title="Set as global theme">
              <IconButton size="small" aria-label={useLabel} onClick={use} sx={overPicture}>
                <StarOutlined fontSize="small" />
              </IconButton>
            </Tooltip>
          )}
        </Box>
      </Box>
      <OptionsMenu entries={entries} anchor={place} close={() => setPlace(null)} />
    </>
  )
}
