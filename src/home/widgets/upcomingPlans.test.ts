import { beforeEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { refreshUpcomingPlans } from './upcomingPlans.ts'

const service = vi.hoisted(() => ({
  isConnected: vi.fn<() => boolean>(),
  fetchPlans: vi.fn<() => Promise<object[]>>(),
}))
vi.mock('../../services/planningCenter/index.ts', () => ({ restoredPlanningCenter: async () => service }))

const shown = () => useEditorStore.getState().homeCalendarCache

beforeEach(async () => {
  useEditorStore.setState({ homeCalendarCache: null })
  service.isConnected.mockReturnValue(true)
  service.fetchPlans.mockReset().mockResolvedValue([{ id: '1', serviceTypeId: '2', title: 'Easter' }])
  await refreshUpcomingPlans()
})

it('asks nothing while the last read is fresh', async () => {
  await refreshUpcomingPlans()
  expect(service.fetchPlans).toHaveBeenCalledOnce()
})

it('keeps the plans when a later read fails, but not when the account is gone', async () => {
  service.fetchPlans.mockRejectedValue(new Error('No network'))
  await refreshUpcomingPlans({ force: true })
  expect(shown()).toMatchObject({ plans: [{ name: 'Easter' }], error: null })
  service.isConnected.mockReturnValue(false)
  await refreshUpcomingPlans({ force: true })
  expect(shown()).toMatchObject({ plans: [], pcoConnected: false })
})
