import { lazy, Suspense, useEffect, useState } from 'react'
import { framePorts } from '../../ui/requests/framePorts.ts'
import { onPanelRequest, type OutputFocus } from '../../ui/requests/panelRequests.ts'

const SettingsModal = lazy(async () => ({ default: (await import('../settings/SettingsModal.tsx')).SettingsModal }))
const SetupAssistant = lazy(async () => ({ default: (await import('../setup/SetupAssistant.tsx')).SetupAssistant }))
const AboutDialog = lazy(async () => ({ default: (await import('./AboutDialog.tsx')).AboutDialog }))

/** Settings, outputs and what the program says of itself, over whatever screen is shown. */
export function FramePanels() {
  const { OutputsPanel } = framePorts.use()
  const [settings, setSettings] = useState<{ section?: string } | null>(null)
  const [outputs, setOutputs] = useState<Partial<OutputFocus> | null>(null)
  const [setup, setSetup] = useState<{ section?: string } | null>(null)
  const [isAboutOpen, setAboutOpen] = useState(false)
  useEffect(() => {
    const ends = [
      onPanelRequest('settings', setSettings),
      onPanelRequest('outputs', setOutputs),
      onPanelRequest('setup', setSetup),
      onPanelRequest('about', () => setAboutOpen(true)),
    ]
    return () => ends.forEach((end) => end())
  }, [])
  return (
    <Suspense fallback={null}>
      {settings && <SettingsModal key={settings.section} {...settings} onClose={() => setSettings(null)} />}
      {outputs && OutputsPanel && <OutputsPanel focus={outputs} onClose={() => setOutputs(null)} />}
      {setup && <SetupAssistant variant="dialog" initialSection={setup.section} onComplete={() => setSetup(null)} />}
      {isAboutOpen && <AboutDialog onClose={() => setAboutOpen(false)} />}
    </Suspense>
  )
}
