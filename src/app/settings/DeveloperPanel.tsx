import { useState, useSyncExternalStore } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  isStyledUnitBuildsEnabled,
  setStyledUnitBuilds,
  subscribeStyledUnitBuilds,
} from '../../renderer/builds/styledUnitSwitch.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { screens } from '../frame/screens.ts'
import { getUsageConsent, setUsageConsent } from '../observability/usageConsent.ts'
import { RecordingsFolderCard } from './RecordingsFolderCard.tsx'
import { Intro, SwitchCard } from './parts.tsx'

/** Screens that only this switch brings. */
const hasUnreleased = screens.some(({ Screen, needs }) => Screen && needs)

export function DeveloperPanel() {
  const isStyled = useSyncExternalStore(subscribeStyledUnitBuilds, isStyledUnitBuildsEnabled)
  const isTimelineOn = useEditorStore((state) => state.timelineEditModeEnabled)
  const showsInfo = useEditorStore((state) => state.showDeveloperInfo)
  const showsDiagnostics = useEditorStore((state) => state.showOutputDiagnostics)
  const [isSending, setSending] = useState(() => getUsageConsent() === 'yes')
  return (
    <>
      <Intro>
        Extra technical detail for troubleshooting — off by default, tucked out of the way for everyone else.
      </Intro>
      <SwitchCard
        title="Show developer info"
        text="Adds small technical notes around the app — like where content on screen is actually loading from."
        isOn={showsInfo}
        onChange={(isOn) => useEditorStore.getState().setShowDeveloperInfo(isOn)}
      />
      {hasHost() && <RecordingsFolderCard />}
      <SwitchCard
        title="Show output diagnostics"
        text="Draws a frame counter and a moving bar on top of the picture an output is sending, to prove frames are still going out. This is visible on the screen itself — leave it off during a service."
        isOn={showsDiagnostics}
        onChange={(isOn) => useEditorStore.getState().setShowOutputDiagnostics(isOn)}
      />
      <SwitchCard
        title="Experimental: per-letter styled effects"
        text="Lets text with an outline, drop shadow, gradient or image/effect fill build by line, word or letter instead of as one block. Each build bakes its pieces on the GPU first; the cost is logged to the console as [styled-units] and shown under Motion. Off by default."
        isOn={isStyled}
        onChange={setStyledUnitBuilds}
      />
      <SwitchCard
        title="Anonymous usage data"
        text="Only the app version and which features you use. Never your project content."
        isOn={isSending}
        onChange={(isOn) => {
          setUsageConsent(isOn)
          setSending(isOn)
        }}
      />
      {hasUnreleased && (
        <SwitchCard
          title="Unreleased editors"
          text={`Shows the video timeline editor and the website editor. Off by default for the public demo — the "Write" tab reads "Edit" in the video timeline's place while this stays off, and the Website pill is hidden entirely.`}
          isOn={isTimelineOn}
          onChange={(isOn) => useEditorStore.getState().setTimelineEditModeEnabled(isOn)}
        />
      )}
    </>
  )
}
