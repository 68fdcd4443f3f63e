import ListItemIcon from '@mui/material/ListItemIcon'
import MenuItem from '@mui/material/MenuItem'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { RailButton, RailCorner, RailMenu, type RailIcon } from './RailButton.tsx'

export interface Tool {
  id: string
  label: string
  hint: string
  Icon: RailIcon
}
interface Props {
  /** What all of them are for. */
  name: string
  tools: readonly Tool[]
  isDisabled: boolean
}

/** One place for tools that do much the same: the button is the one used last. */
export function ToolGroup({ name, tools, isDisabled }: Props) {
  const active = useEditorStore((state) => state.activeTool)
  const [lastId, setLastId] = useState(tools[0]!.id)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const chosen = tools.find(({ id }) => id === active)
  const shown = chosen ?? tools.find(({ id }) => id === lastId)!
  const choose = (id: string) => {
    setLastId(id)
    setAnchor(null)
    useEditorStore.getState().setActiveTool(id)
  }
  const isOn = chosen !== undefined
  return (
    <>
      <RailButton
        {...shown}
        isOn={isOn}
        isDisabled={isDisabled}
        onClick={() => choose(shown.id)}
        corner={tools.length > 1 && <RailCorner label={name} isOpen={anchor !== null} isOn={isOn} onOpen={setAnchor} />}
      />
      <RailMenu anchor={anchor} onClose={() => setAnchor(null)}>
        {tools.map(({ id, label, hint, Icon }) => (
          <MenuItem key={id} selected={id === active} onClick={() => choose(id)} title={hint}>
            <ListItemIcon>
              <Icon sx={{ fontSize: 20 }} />
            </ListItemIcon>
            {label}
          </MenuItem>
        ))}
      </RailMenu>
    </>
  )
}
