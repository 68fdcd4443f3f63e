import { useEffect, useState } from 'react'
import { framePorts } from '../ports.ts'
import { onPanelRequest, type OutputFocus } from './panelRequests.ts'

/** Settings and outputs, over whatever screen is shown. */
export function FramePanels() {
  const { SettingsModal, OutputsPanel } = framePorts.use()
  const [settings, setSettings] = useState<{ section?: string } | null>(null)
  const [outputs, setOutputs] = useState<Partial<OutputFocus> | null>(null)
  useEffect(() => {
    const ends = [onPanelRequest('settings', setSettings), onPanelRequest('outputs', setOutputs)]
    return () => ends.forEach((end) => end())
  }, [])
  return (
    <>
      {settings && SettingsModal && <SettingsModal {...settings} onClose={() => setSettings(null)} />}
      {outputs && OutputsPanel && <OutputsPanel focus={outputs} onClose={() => setOutputs(null)} />}
    </>
  )
}
