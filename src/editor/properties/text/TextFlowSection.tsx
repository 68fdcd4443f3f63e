import AddIcon from '@mui/icons-material/Add'
import ArrowDownwardIcon from '@mui/icons-material/ArrowDownward'
import ArrowUpwardIcon from '@mui/icons-material/ArrowUpward'
import BlockIcon from '@mui/icons-material/Block'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { builtInRoleLabel } from '../../../content/pour/designRoles.ts'
import { normalizeRoleId } from '../../../content/pour/roles.ts'
import { withFileMutation } from '../../../hooks/editorStore/withFileMutation.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { TextFlow } from '../../../model/records.ts'
import { FieldButton } from '../../../ui/fields/FieldButton.tsx'
import { Caption, stackLook, WithButtons } from '../../../ui/fields/fieldLayout.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { groupTextFlowRoles, orderTextFlowMembers, type FlowGroup } from './textFlows.ts'

const { getState } = useEditorStore
const overflows = Object.entries({
  shrink: 'Shrink to fit',
  truncate: 'Cut the rest',
  newSlide: 'Go on in a new slide',
})
const asStep = (change: () => void) => withFileMutation(getState, getState().activeFileId, 'Change text flow', change)

function Flow({ slideId, group, flow }: { slideId: string; group: FlowGroup; flow: TextFlow | undefined }) {
  const { role } = group
  const ordered = orderTextFlowMembers(group, flow)
  const keys = ordered.map(({ slotKey }) => slotKey)
  const left = flow?.excluded ?? []
  const stored = typeof flow?.overflow === 'string' ? flow.overflow : 'shrink'
  const save = ({ members = keys, excluded = left, overflow = stored }) =>
    asStep(() =>
      getState().setSlideTextFlow(slideId, { role, members, overflow, ...(excluded.length > 0 && { excluded }) }),
    )
  const swap = (upper: number) => save({ members: keys.toSpliced(upper, 2, keys[upper + 1]!, keys[upper]!) })
  return (
    <Box
      component="section"
      sx={{ ...stackLook, p: 1.5, borderTop: '1px solid var(--border-default)', fontSize: 'var(--font-size-sm)' }}
    >
      <WithButtons>
        <Caption>{`Text flow — ${builtInRoleLabel(role) || role}`}</Caption>
        {flow && (
          <Button
            size="small"
            title="Reset to automatic order"
            onClick={() => asStep(() => getState().clearSlideTextFlow(slideId, flow.role))}
            sx={{ py: 0 }}
          >
            Reset to auto
          </Button>
        )}
      </WithButtons>
      {ordered.map(({ slotKey, label }, at) => {
        const isLeft = left.includes(slotKey)
        return (
          <WithButtons key={slotKey}>
            <Typography
              noWrap
              variant="inherit"
              title={label}
              sx={isLeft ? { opacity: 0.45, textDecoration: 'line-through' } : {}}
            >
              {`${at + 1}. ${label}`}
            </Typography>
            <FieldButton name="Move up" disabled={!at} onClick={() => swap(at - 1)}>
              <ArrowUpwardIcon />
            </FieldButton>
            <FieldButton name="Move down" disabled={at === keys.length - 1} onClick={() => swap(at)}>
              <ArrowDownwardIcon />
            </FieldButton>
            <FieldButton
              name={isLeft ? 'Include in flow' : 'Exclude from flow'}
              onClick={() => save({ excluded: isLeft ? left.filter((key) => key !== slotKey) : [...left, slotKey] })}
            >
              {isLeft ? <AddIcon /> : <BlockIcon />}
            </FieldButton>
          </WithButtons>
        )
      })}
      <SelectField label="Overflow" value={stored} options={overflows} onChange={(overflow) => save({ overflow })} />
    </Box>
  )
}

/** In which order words run through the boxes of one role, and what becomes of those that don't fit. */
export function TextFlowSection() {
  const slide = useEditorStore((state) => state.slides.find(({ id }) => id === state.activeSlideId))
  const layers = useEditorStore((state) => state.layers)
  const language = useEditorStore((state) => state.activeLanguageCode)
  if (!slide) return null
  return groupTextFlowRoles(layers, language).map((group) => (
    <Flow
      key={group.role}
      slideId={slide.id}
      group={group}
      flow={slide.textFlows?.find(({ role }) => normalizeRoleId(role) === group.role)}
    />
  ))
}
