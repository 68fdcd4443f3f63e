import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreSlide } from '../../model/records.ts'
import { toastService } from '../../services/app/toastService.ts'
import { useSlideGroups } from '../../services/projectFolder/library/useSlideGroups.ts'
import { persistThemeGroupTemplates } from '../../services/themes/themeProjectService.ts'
import type { GroupTemplates, Theme } from '../../services/themes/themeRecords.ts'
import { TemplatePicture } from '../TemplateTile.tsx'

async function save(theme: Theme, groupTemplates: GroupTemplates): Promise<void> {
  const isEmpty = Object.keys(groupTemplates).length === 0
  useEditorStore.getState().updateTheme(theme.id, { groupTemplates: isEmpty ? undefined : groupTemplates })
  if (!(await persistThemeGroupTemplates({ ...theme, groupTemplates })))
    toastService.error('The group templates could not be saved.')
}

interface Choice {
  id: string
  name: string
}
interface ChoiceFieldProps {
  label: string
  testId: string
  value: string
  choices: readonly Choice[]
  choose: (id: string) => void
}
const ChoiceField = ({ label, testId, value, choices, choose }: ChoiceFieldProps) => (
  <TextField
    select
    fullWidth
    size="small"
    label={label}
    value={value}
    data-testid={testId}
    onChange={(event) => choose(event.target.value)}
  >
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
  cancel: () => void
}
function BindGroupForm({ groups, templates, bind, cancel }: FormProps) {
  const [groupId, setGroupId] = useState<string | null>(null)
  const [slideId, setSlideId] = useState<string | null>(null)
  const [group, slide] = [groupId ?? groups[0]?.id ?? '', slideId ?? templates[0]?.id ?? '']
  return (
    <Box
      data-testid="bind-group-form"
      sx={{ display: 'flex', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 1.5, mt: 1.5 }}
    >
      <ChoiceField
        label="Group to bind"
        testId="bind-form-group-select"
        value={group}
        choices={groups}
        choose={setGroupId}
      />
      <ChoiceField
        label="Slide to bind"
        testId="bind-form-slide-select"
        value={slide}
        choices={templates}
        choose={setSlideId}
      />
      <Button size="small" onClick={cancel}>
        Cancel
      </Button>
      <Button size="small" variant="outlined" disabled={!group || !slide} onClick={() => bind(group, slide)}>
        Bind
      </Button>
    </Box>
  )
}

/** Which template the slides of a group, such as a song's chorus, take from this theme. */
export function GroupTemplatesSection({ theme, templates }: { theme: Theme; templates: readonly StoreSlide[] }) {
  const groups = useSlideGroups().toSorted((a, b) => a.order - b.order)
  const [isBinding, setBinding] = useState(false)
  const bindings = theme.groupTemplates ?? {}
  const bind = (groupId: string, slideId: string) => {
    setBinding(false)
    void save(theme, { ...bindings, [groupId]: { projectId: theme.id, fileId: '', slideId } })
  }
  const row = ([groupId, { slideId }]: [string, { slideId: string }]) => {
    const { name = groupId, displayColor } = groups.find(({ id }) => id === groupId) ?? {}
    const template = templates.find(({ id }) => id === slideId)
    const { [groupId]: _gone, ...rest } = bindings
    return (
      <Box
        key={groupId}
        data-testid={`group-binding-row-${groupId}`}
        title={`Slides tagged "${name}" will use this template when this theme is applied.`}
        sx={{ display: 'flex', alignItems: 'center', gap: 0.75 }}
      >
        <Box
          role="img"
          aria-label={`${name} color swatch`}
          sx={{ width: 10, height: 10, flexShrink: 0, borderRadius: '50%', bgcolor: displayColor ?? 'text.disabled' }}
        />
        <Typography sx={{ fontWeight: 600 }}>{name}</Typography>
        <Box sx={{ width: 40, flexShrink: 0 }}>
          {template && <TemplatePicture template={template} projectPath={theme.projectPath} />}
        </Box>
        <Typography noWrap sx={{ flex: 1 }}>
          {template?.name || slideId}
        </Typography>
        <IconButton size="small" aria-label={`Remove ${name} binding`} onClick={() => void save(theme, rest)}>
          <DeleteOutlined fontSize="small" />
        </IconButton>
      </Box>
    )
  }
  return (
    <Box data-testid={`group-templates-section-${theme.id}`} sx={{ mt: 1.5 }}>
      <Typography component="h4" sx={{ fontWeight: 600 }}>
        Group templates
      </Typography>
      {Object.keys(bindings).length === 0 && (
        <Typography data-testid="group-templates-empty" variant="caption" component="p" color="textSecondary">
          No group templates yet. Bind slides to library groups so they'll be used when a song's Verse/Chorus/etc.
          slides apply this theme.
        </Typography>
      )}
      {Object.entries(bindings).map(row)}
      {isBinding ? (
        <BindGroupForm groups={groups} templates={templates} bind={bind} cancel={() => setBinding(false)} />
      ) : (
        <Button size="small" disabled={!templates.length || !groups.length} onClick={() => setBinding(true)}>
          Bind slide to group
        </Button>
      )}
    </Box>
  )
}
