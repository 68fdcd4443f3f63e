import Add from '@mui/icons-material/Add'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import SettingsOutlined from '@mui/icons-material/SettingsOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Switch from '@mui/material/Switch'
import { useEffect, useState } from 'react'
import type { AvailableModule, ModuleInstance } from '../../../bridge/moduleRecords.ts'
import { caption, IconAction, oneLine, useChoiceMenu } from '../../presenting/console/screens/index.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { ModuleInstanceDialog } from './ModuleInstanceDialog.tsx'
import { useModuleInstances } from './moduleProviders.ts'

const host = () => globalThis.moduleHost!
const tell = (error: unknown) => toastService.error(errorText(error))
const looks = {
  ok: ['Connected', 'success.main'],
  connecting: ['Connecting…', 'warning.main'],
  disconnected: ['Not connected', 'text.secondary'],
  error: ['Error', 'error.main'],
} as const

async function remove({ instanceId, label }: ModuleInstance): Promise<void> {
  const question = { title: `Remove "${label}"?`, body: 'Buttons, macros and slides that use it will do nothing.' }
  if (await confirmService.confirm({ ...question, confirmLabel: 'Remove', confirmColor: 'error' }))
    await host().removeInstance(instanceId)
}

function InstanceRow({ instance, edit }: { instance: ModuleInstance; edit: () => void }) {
  const { instanceId, label, enabled, status, statusMessage } = instance
  const [word, color] = enabled ? looks[status] : ['Off', 'text.secondary']
  return (
    <Box
      component="li"
      sx={{
        display: 'flex',
        alignItems: 'center',
        gap: 0.5,
        mb: 0.75,
        pl: 1.5,
        pr: 0.5,
        py: 0.75,
        bgcolor: 'var(--bg-elevated)',
        borderRadius: 'var(--radius-lg)',
      }}
    >
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Box sx={oneLine}>{label}</Box>
        <Box role="status" sx={{ fontSize: 12, color, overflowWrap: 'anywhere' }}>
          {[word, enabled && statusMessage].filter(Boolean).join(' — ')}
        </Box>
      </Box>
      <Switch
        size="small"
        checked={enabled}
        onChange={(_, isOn) => void host().updateConfig(instanceId, { enabled: isOn }).catch(tell)}
        slotProps={{ input: { role: 'switch', 'aria-label': label } }}
      />
      <IconAction label={`Settings of ${label}`} Icon={SettingsOutlined} onClick={edit} />
      <IconAction label={`Remove ${label}`} Icon={DeleteOutlined} onClick={() => void remove(instance).catch(tell)} />
    </Box>
  )
}

/** The devices and programs that are driven through Companion modules. */
export function ModuleHostSettingsPanel() {
  const { instances } = useModuleInstances()
  const [available, setAvailable] = useState<AvailableModule[] | null>(null)
  const [editedId, setEditedId] = useState<string | null>(null)
  useEffect(() => void host().getAvailableModules().then(setAvailable, tell), [])
  const add = async ({ moduleId }: AvailableModule) => {
    const name = moduleId.replace(/[^a-z\d]+/gi, '-').slice(0, 40)
    const names = [name, ...instances.map((_, at) => `${name}-${at + 2}`)]
    const instanceId = names.find((free) => !instances.some((instance) => instance.instanceId === free))!
    setEditedId((await host().addInstance({ instanceId, moduleId })).instanceId)
  }
  const [openMenu, menu] = useChoiceMenu(() =>
    (available ?? []).map((one) => ({ label: one.name, note: one.version, act: () => add(one).catch(tell) })),
  )
  const edited = instances.find(({ instanceId }) => instanceId === editedId)
  return (
    <>
      <Box sx={{ ...caption, fontSize: 13, mb: 1.5 }}>
        Drive mixers, lights and other devices through Bitfocus Companion modules. Buttons, macros and slides can run
        their actions and show their values.
      </Box>
      <Box component="ul" sx={{ m: 0, p: 0, listStyle: 'none' }}>
        {instances.map((instance) => (
          <InstanceRow key={instance.instanceId} instance={instance} edit={() => setEditedId(instance.instanceId)} />
        ))}
      </Box>
      <Button startIcon={<Add />} aria-haspopup="menu" disabled={!available?.length} onClick={openMenu}>
        Add connection
      </Button>
      {available?.length === 0 && (
        <Box sx={{ ...caption, mt: 1 }}>
          No module is installed. In the program's folder, run <code>npm install</code> with the address of a module's
          Git repository, then start the program again. Modules for version 1 of Companion's module kit work.
        </Box>
      )}
      {menu}
      {edited && <ModuleInstanceDialog instance={edited} onClose={() => setEditedId(null)} />}
    </>
  )
}
