import { pcoRead } from './pcoSession.ts'
import { pathWithIds } from './pcoSettings.ts'
import type { PlanDetails, PlanItem, PlanSummary, PlanTeamMember } from './records.ts'
import {
  byId,
  includedOf,
  numberIn,
  relatedId,
  relatedTo,
  serviceStartOf,
  textIn,
  toPlanSummary,
  toSongSummary,
  toTeamMember,
  type Answer,
  type ListAnswer,
  type Resource,
} from './resources.ts'

const serviceTypesAtOnce = 4
const serviceTypePath = (serviceTypeId: string) => pathWithIds`/services/v2/service_types/${serviceTypeId}`
export const planPath = (serviceTypeId: string, planId: string): string =>
  serviceTypePath(serviceTypeId) + pathWithIds`/plans/${planId}`

async function readServiceStart(serviceTypeId: string, planId: string): Promise<string | undefined> {
  const path = `${planPath(serviceTypeId, planId)}/plan_times?per_page=10`
  return serviceStartOf((await pcoRead<ListAnswer>(path).catch(() => null)) ?? {})
}

async function readPlansOf(serviceType: Resource, count: number): Promise<PlanSummary[]> {
  const serviceTypeName = textIn(serviceType, 'name')
  const answer = await pcoRead<ListAnswer>(`${serviceTypePath(serviceType.id)}/plans?filter=future&per_page=${count}`)
  return (answer?.data ?? []).map(toPlanSummary).map((plan) => {
    return { ...plan, serviceTypeId: serviceType.id, serviceTypeName, title: plan.title || serviceTypeName }
  })
}

export async function getPlansDirectly(count: number): Promise<PlanSummary[]> {
  const listed = await pcoRead<ListAnswer>('/services/v2/service_types?per_page=100')
  if (!listed) throw new Error('Failed to fetch plans')
  const { data: serviceTypes = [] } = listed
  const plans: PlanSummary[] = []
  for (let start = 0; start < serviceTypes.length; start += serviceTypesAtOnce) {
    const some = serviceTypes.slice(start, start + serviceTypesAtOnce)
    plans.push(...(await Promise.all(some.map((serviceType) => readPlansOf(serviceType, count)))).flat())
  }
  const timeOf = ({ sortDate = '' }: PlanSummary) => Date.parse(sortDate) || Number.MAX_SAFE_INTEGER
  const next = plans.sort((a, b) => timeOf(a) - timeOf(b)).slice(0, count)
  return Promise.all(
    next.map(async (plan) => ({ ...plan, serviceStartsAt: await readServiceStart(plan.serviceTypeId!, plan.id) })),
  )
}

async function readPositionName(serviceTypeId: string, positionId: string): Promise<string | undefined> {
  const path = serviceTypePath(serviceTypeId) + pathWithIds`/team_positions/${positionId}`
  return textIn((await pcoRead<Answer>(path).catch(() => null))?.data, 'name')
}

const isNamed = ({ name }: PlanTeamMember) => name.trim() !== ''
function holderOf(position: string | undefined, team: Resource[]): PlanTeamMember | undefined {
  const holders = team.map(toTeamMember).filter((member) => member.position === position && isNamed(member))
  // Planning Center writes "C" or "Confirmed".
  return holders.find(({ status }) => status?.toUpperCase().startsWith('C')) ?? holders[0]
}

/** By item id. */
async function findLeaders(serviceTypeId: string, items: ListAnswer, team: Resource[]) {
  const assigned = new Map<string | undefined, Resource>()
  for (const assignment of includedOf(items, 'ItemAssignment')) {
    const [itemId, [assignable]] = [relatedId(assignment, 'item'), relatedTo(assignment, 'assignable')]
    if (assignable && !assigned.has(itemId)) assigned.set(itemId, assignable)
  }
  const positionIds = new Set([...assigned.values()].flatMap(({ id, type }) => (type === 'TeamPosition' ? id : [])))
  const named = [...positionIds].map(async (id) => [id, await readPositionName(serviceTypeId, id)] as const)
  const positions = new Map(await Promise.all(named))
  const people = new Map(team.map((member) => [relatedId(member, 'person'), toTeamMember(member)]))
  const leaders = new Map<string | undefined, PlanItem['leader']>()
  for (const [itemId, { id, type }] of assigned) {
    const member =
      type === 'Person' ? people.get(id) : type === 'TeamPosition' ? holderOf(positions.get(id), team) : undefined
    if (member && isNamed(member)) leaders.set(itemId, { name: member.name, position: member.position })
  }
  return leaders
}

function toPlanItems(answer: ListAnswer, leaders: Map<string | undefined, PlanItem['leader']>): PlanItem[] {
  const [songs, notes] = [byId(includedOf(answer, 'Song')), byId(includedOf(answer, 'ItemNote'))]
  return (answer.data ?? []).map((item) => {
    const song = songs.get(relatedId(item, 'song'))
    const itemNotes = relatedTo(item, 'item_notes')
      .map(({ id }) => notes.get(id))
      .map((note) => ({ category: textIn(note, 'category_name') || 'Note', content: textIn(note, 'content') ?? '' }))
      .filter(({ content }) => content.trim())
    return {
      id: item.id,
      title: textIn(item, 'title') ?? '',
      itemType: textIn(item, 'item_type') ?? 'item',
      length: numberIn(item, 'length'),
      servicePosition: textIn(item, 'service_position'),
      keyName: textIn(item, 'key_name'),
      description: textIn(item, 'description') || undefined,
      itemNotes: itemNotes.length ? itemNotes : undefined,
      sequence: numberIn(item, 'sequence'),
      leader: leaders.get(item.id),
      song: song && toSongSummary(song),
    }
  })
}

export async function getPlanDetailsDirectly(
  planId: string,
  givenServiceTypeId: string | undefined,
  listed: PlanSummary | undefined,
): Promise<PlanDetails> {
  const serviceTypeId = givenServiceTypeId || listed?.serviceTypeId
  if (!serviceTypeId) throw new Error('Service type not found for plan. Try refreshing the plan list.')
  const path = planPath(serviceTypeId, planId)
  const [plan, items, members, serviceStartsAt] = await Promise.all([
    pcoRead<Answer>(path),
    pcoRead<ListAnswer>(`${path}/items?include=song,item_notes,item_assignments&per_page=100`),
    pcoRead<ListAnswer>(`${path}/team_members?per_page=100`),
    readServiceStart(serviceTypeId, planId),
  ])
  if (!plan?.data) throw new Error('Failed to fetch plan')
  const team = members?.data ?? []
  return {
    plan: { ...toPlanSummary(plan.data), serviceTypeId, serviceTypeName: listed?.serviceTypeName, serviceStartsAt },
    items: items ? toPlanItems(items, await findLeaders(serviceTypeId, items, team)) : [],
    team: team.map(toTeamMember),
    hasUnreadItems: !items || items.meta?.next !== undefined,
  }
}
