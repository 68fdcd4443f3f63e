import ChevronRight from '@mui/icons-material/ChevronRight'
import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { applyableTemplateSlides } from '../../layers/templates/themeApplyPlan.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { NameDialog } from '../../ui/dialogs/NameDialog.tsx'
import { focusRing } from '../../ui/fields/fieldLook.ts'
import { OptionsMenu, type MenuOption } from '../../ui/menus/OptionsMenu.tsx'
import { useTemplates } from '../TemplateTile.tsx'
import { duplicateTheme, editThemeInDesigner, removalWording, removeTheme, switchTheme } from '../themeActions.ts'
import { ThemeCoverPicker } from '../ThemeCoverPicker.tsx'
import { hasEditableStyle } from '../themeDialogs.ts'
import { GroupTemplatesSection } from './GroupTemplatesSection.tsx'
import { TemplateSlideTile } from './TemplateSlideTile.tsx'

const get = useEditorStore.getState
export const rowLook = { border: '1px solid var(--border-default)', borderRadius: 'var(--radius-md)' }
export const rowButtonLook = {
  ...focusRing,
  flex: 1,
  minWidth: 0,
  gap: 0.75,
  p: 0.5,
  justifyContent: 'flex-start',
  textAlign: 'left',
}

export const ThemePicture = ({ url, width = '100%' }: { url: string | undefined; width?: number | string }) => (
  <Box
    style={{ backgroundImage: url ? `url("${url}")` : 'none' }}
    sx={{
      width,
      flexShrink: 0,
      aspectRatio: '16 / 9',
      borderRadius: 'var(--radius-sm)',
      background: '#111 center / contain no-repeat',
    }}
  />
)

function Templates({ theme }: { theme: Theme }) {
  const templates = useTemplates(theme, { all: true })
  if (!templates) return null
  return (
    <Box sx={{ p: 1, pt: 0.5 }}>
      {!templates.length && <Typography color="textSecondary">No slides in this theme yet.</Typography>}
      <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(2, minmax(0, 1fr))', gap: 0.5 }}>
        {templates.map((template) => (
          <TemplateSlideTile key={template.id} theme={theme} template={template} />
        ))}
      </Box>
      <GroupTemplatesSection theme={theme} templates={applyableTemplateSlides(templates)} />
    </Box>
  )
}

/** A theme in the panel; opened, it shows its templates. */
export function ThemeCard({ theme, picture }: { theme: Theme; picture: string | undefined }) {
  const { id, name, readOnly, missing, designated } = theme
  const isCurrent = useEditorStore((state) => state.getCreationTheme()?.id === id)
  const documentId = useEditorStore((state) => (state.editorMode === 'document' ? state.activeDocumentId : null))
  const [isOpen, setOpen] = useState(false)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [asked, ask] = useState<'name' | 'cover' | null>(null)
  const use = () => (documentId ? get().setCreationThemeForDocument(documentId, id) : get().setActiveTheme(id))
  const entries: MenuOption[] = [
    { label: documentId ? 'Use for new slides' : 'Set as global theme', act: use, isDisabled: isCurrent || missing },
    ...(documentId ? [] : [{ label: 'Apply to this file…', act: () => switchTheme(id), isDisabled: missing }]),
    {
      label: 'Colors and fonts…',
      act: () => get().openThemeStyle({ mode: 'edit', themeId: id }),
      isDisabled: !hasEditableStyle(theme),
    },
    { label: 'Edit in Designer', act: () => editThemeInDesigner(id), isDisabled: missing, endsGroup: true },
    { label: 'Rename…', act: () => ask('name') },
    { label: 'Featured image…', act: () => ask('cover'), isDisabled: missing },
    { label: 'Duplicate', act: () => duplicateTheme(theme), isDisabled: missing },
    {
      label: readOnly ? 'Delete (built-in)' : removalWording(theme).label,
      act: () => removeTheme(theme),
      isDisabled: readOnly,
      isRisky: !readOnly,
    },
  ]
  const kind = readOnly
    ? 'Built in'
    : designated
      ? 'Pinned project'
      : theme.source === 'download'
        ? 'Download'
        : 'Your theme'
  return (
    <Box sx={{ ...rowLook, ...(isCurrent && { borderColor: 'var(--accent-main)' }) }}>
      <Box sx={{ display: 'flex', alignItems: 'center', pr: 0.5 }}>
        <ButtonBase
          aria-label={`Templates of ${name}`}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          sx={rowButtonLook}
        >
          <ChevronRight fontSize="small" sx={{ rotate: isOpen ? '90deg' : '0deg' }} />
          <ThemePicture url={picture} width={88} />
          <Box sx={{ minWidth: 0 }}>
            <Typography noWrap sx={{ fontWeight: 600 }}>
              {name}
            </Typography>
            <Typography noWrap variant="caption" component="p" color="textSecondary">
              {missing ? 'Its folder is missing' : kind}
            </Typography>
          </Box>
        </ButtonBase>
        <IconButton
          size="small"
          aria-label={`Options of ${name}`}
          aria-haspopup="menu"
          onClick={(event) => setAnchor(event.currentTarget)}
        >
          <MoreVert fontSize="small" />
        </IconButton>
      </Box>
      {isOpen && <Templates theme={theme} />}
      <OptionsMenu entries={entries} anchor={anchor} close={() => setAnchor(null)} />
      {asked === 'cover' && <ThemeCoverPicker theme={theme} onClose={() => ask(null)} />}
      {asked === 'name' && (
        <NameDialog
          title="Rename Theme"
          label="Theme name"
          submitLabel="Rename"
          defaultValue={name}
          onClose={() => ask(null)}
          onSubmit={(next) => get().renameTheme(id, next)}
        />
      )}
    </Box>
  )
}
