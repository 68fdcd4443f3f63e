import type { Launch } from '../launch.ts'

/** What a test's driver finds on the host's global object. */
interface AutomationObjects {
  __heskE2ERenderWindow: unknown
  __heskE2EGameHub: unknown
  __heskE2EGuestHubSpike: unknown
  __e2eOutputBindings: unknown
  __e2eRenderWindowCount: unknown
  __heskE2EAudioSpike: unknown
  __heskE2EAudioWire: unknown
  __heskE2EAudioPlans: unknown
}

/** Nothing of it exists in a normal run. */
export function publishForAutomation({ isTest }: Pick<Launch, 'isTest'>, objects: Partial<AutomationObjects>): void {
  if (isTest) Object.assign(globalThis, objects)
}
