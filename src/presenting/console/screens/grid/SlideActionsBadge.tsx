import BoltOutlined from '@mui/icons-material/BoltOutlined'
import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Tooltip from '@mui/material/Tooltip'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import type { HeskSlide } from '../../../../model/records.ts'
import { describeAction } from '../../../../services/providers/index.ts'
import { actionsOf } from '../../air/slideActions.ts'
import { ovcSetSlideActions } from '../../deck/deckEdits.ts'
import { canEditDeck } from '../../deck/writeBack.ts'
import { IconAction } from '../controls.tsx'
import { badgeLook } from './badgeLook.ts'

interface Props {
  slide: HeskSlide
  onOpen: (slide: HeskSlide) => void
}
const line = { flex: 1, justifyContent: 'start', textAlign: 'left', color: 'inherit' }

function ActionList({ slide, onOpen }: Props) {
  const disabled = !useEditorStore(canEditDeck)
  const actions = actionsOf(slide)
  const opens = { size: 'small', disabled, sx: line, onClick: () => onOpen(slide) } as const
  const onRemoveAction = (index: number) => void ovcSetSlideActions(slide.id, actions.toSpliced(index, 1))
  return (
    <>
      {actions.map((action, index) => (
        <Box key={index} sx={{ display: 'flex', alignItems: 'center' }}>
          <Button {...opens}>{describeAction(action)}</Button>
          <IconAction
            label="Remove action"
            tip=""
            Icon={Close}
            disabled={disabled}
            onClick={() => onRemoveAction(index)}
          />
        </Box>
      ))}
      <Button {...opens}>Add action…</Button>
    </>
  )
}

/** Nothing that is pressed here puts the slide on air. */
export function SlideActionsBadge(props: Props) {
  const { length } = actionsOf(props.slide)
  if (!length) return null
  return (
    <span onClick={(event) => event.stopPropagation()} onMouseDown={(event) => event.stopPropagation()}>
      <Tooltip describeChild leaveDelay={200} placement="bottom-start" title={<ActionList {...props} />}>
        <Box component="span" data-testid="slide-actions-badge" sx={{ ...badgeLook, color: 'error.light' }}>
          <BoltOutlined />
          {length}
        </Box>
      </Tooltip>
    </span>
  )
}
