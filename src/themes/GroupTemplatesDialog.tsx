import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import IconButton from '@mui/material/IconButton'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { toastService } from '../services/app/toastService.ts'
import { useSlideGroups } from '../services/projectFolder/library/useSlideGroups.ts'
import { persistGroupTemplatesOnProject } from '../services/themes/themeProjectService.ts'
import type { GroupTemplates, Theme } from '../services/themes/themeRecords.ts'
import { useTemplates } from './TemplateTile.tsx'

async function save(theme: Theme, groupTemplates: GroupTemplates): Promise<void> {
  const isEmpty = Object.keys(groupTemplates).length === 0
  useEditorStore.getState().updateTheme(theme.id, { groupTemplates: isEmpty ? undefined : groupTemplates })
  if (!(await persistGroupTemplatesOnProject(theme.projectPath, groupTemplates)))
    toastService.error('The group templates could not be saved.')
}

interface Choice {
  id: string
  name: string
}
interface ChoiceFieldProps {
  label: string
  value: string
  choices: readonly Choice[]
  choose: (id: string) => void
}
const ChoiceField = ({ label, value, choices, choose }: ChoiceFieldProps) => (
  <TextField select fullWidth size="small" label={label} value={value} onChange={(event) => choose(event.target.value)}>
    {choices.map(({ id, name }) => (
      <MenuItem key={id} value={id}>
        {name || id}
      </MenuItem>
    ))}
  </TextField>
)

interface FormProps {
  groups: readonly Choice[]
  templates: readonly Choice[]
  bind: (groupId: string, slideId: string) => void
}
function BindGroupForm({ groups, templates, bind }: FormProps) {
  const [groupId, setGroupId] = useState<string | null>(null)
  const [slideId, setSlideId] = useState<string | null>(null)
  const [group, slide] = [groupId ?? groups[0]?.id ?? '', slideId ?? templates[0]?.id ?? '']
  return (
    <Box data-testid="bind-group-form" sx={{ display: 'flex', gap: 1, mt: 2.5 }}>
      <ChoiceField label="Group" value={group} choices={groups} choose={setGroupId} />
      <ChoiceField label="Slide" value={slide} choices={templates} choose={setSlideId} />
      <Button variant="outlined" disabled={!group || !slide} onClick={() => bind(group, slide)}>
        Bind
      </Button>
    </Box>
  )
}

/** Which template the slides of a group, such as a song's chorus, take from this theme. */
export function GroupTemplatesDialog({ themeId, onClose }: { themeId: string; onClose: () => void }) {
  const theme = useEditorStore((state) => state.themes.find(({ id }) => id === themeId)) ?? null
  const groups = useSlideGroups()
  const templates = useTemplates(theme) ?? []
  if (!theme) return null
  const bindings = theme.groupTemplates ?? {}
  const nameOf = (choices: readonly Choice[], id: string) => choices.find((one) => one.id === id)?.name || id
  const remove = (groupId: string) => {
    const { [groupId]: _gone, ...rest } = bindings
    void save(theme, rest)
  }
  const bind = (groupId: string, slideId: string) =>
    void save(theme, { ...bindings, [groupId]: { projectId: theme.id, fileId: '', slideId } })
  return (
    <Dialog open onClose={onClose} maxWidth="sm" fullWidth aria-labelledby="group-templates-title">
      <DialogTitle id="group-templates-title">Group templates</DialogTitle>
      <DialogContent>
        {Object.keys(bindings).length === 0 && (
          <Typography color="text.secondary">
            No group templates yet. Bind slides to library groups so they&apos;ll be used when a song&apos;s
            Verse/Chorus/etc. slides apply this theme.
          </Typography>
        )}
        <Box component="ul" sx={{ m: 0, p: 0 }}>
          {Object.entries(bindings).map(([groupId, { slideId }]) => (
            <Box
              key={groupId}
              component="li"
              data-testid={`group-binding-row-${groupId}`}
              sx={{ display: 'flex', alignItems: 'center', gap: 1.5, py: 0.5 }}
            >
              <Typography sx={{ width: 160, fontWeight: 600 }}>{nameOf(groups, groupId)}</Typography>
              <Typography noWrap sx={{ flex: 1 }}>
                {nameOf(templates, slideId)}
              </Typography>
              <IconButton
                size="small"
                aria-label={`Remove ${nameOf(groups, groupId)} binding`}
                onClick={() => remove(groupId)}
              >
                <DeleteOutlined fontSize="small" />
              </IconButton>
            </Box>
          ))}
        </Box>
        <BindGroupForm groups={groups} templates={templates} bind={bind} />
      </DialogContent>
      <DialogActions>
        <Button color="inherit" onClick={onClose}>
          Close
        </Button>
      </DialogActions>
    </Dialog>
  )
}
