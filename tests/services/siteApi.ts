import { Refusal, type Call } from './makerService.ts'

interface Build {
  buildId: string
  status: string
  preview: boolean
  by: string
  at: string
  curation: unknown
}

/** The backend that keeps the curation and builds the content site. A build ends when it is looked at the second time. */
export function createSiteApiStandIn(siteData: object) {
  const site = {
    curation: null as unknown,
    versionId: null as string | null,
    builds: [] as Build[],
    live: null as unknown,
    nextBuildFails: false,
  }
  let versions = 0
  const keep = (curation: unknown) => Object.assign(site, { curation, versionId: `v${++versions}` })
  const goLive = (build: Build) => {
    for (const other of site.builds) if (other.status === 'live') other.status = 'superseded'
    build.status = 'live'
  }
  const publish = (curation: unknown, by: string, preview = false) => {
    const build = {
      buildId: `b${site.builds.length + 1}`,
      status: 'building',
      preview,
      by,
      at: new Date().toISOString(),
      curation,
    }
    site.builds.unshift(build)
    if (!preview) keep(curation)
    return { buildId: build.buildId, curationVersionId: site.versionId }
  }
  const listBuilds = () => {
    const builds = structuredClone(site.builds)
    for (const build of site.builds.filter(({ status }) => status === 'building').reverse()) {
      if (site.nextBuildFails) Object.assign(build, { status: 'failed', error: 'The disk is full.' })
      else if (build.preview) build.status = 'preview'
      else goLive(build)
    }
    return { builds }
  }
  const routes: Record<string, (call: Call) => unknown> = {
    curation: () => ({ curation: site.curation, versionId: site.versionId }),
    builds: listBuilds,
    publish: ({ json: { curation, basedOn, preview } }) =>
      basedOn === site.versionId
        ? publish(curation, 'Ann', preview === true)
        : new Refusal(409, { error: 'It has moved on.' }),
    rollback: ({ json }) => {
      const build = site.builds.find(({ buildId }) => buildId === json['buildId'])
      if (!build) return new Refusal(404)
      keep(build.curation)
      return goLive(build)
    },
    live: ({ method, json }) => {
      if (method === 'PUT') site.live = json['live']
      return { live: site.live, lastChange: site.live && { by: 'Ann', at: new Date().toISOString() } }
    },
  }
  const answers = Object.entries(routes).map(([name, answer]) => [
    `/api/site/${name}`,
    (call: Call) => (call.headers.authorization === 'Bearer secret' ? answer(call) : new Refusal(401)),
  ])
  return {
    site,
    publish,
    answers: { ...(Object.fromEntries(answers) as Record<string, object>), '/site-data.json': siteData },
  }
}

const pack = (id: number, title: string, kind: string, tags: string[]) => ({
  id,
  slug: title.toLowerCase(),
  title,
  kind,
  tags,
  items: [1],
})
export const sampleSiteData = {
  generatedAt: '2026-01-01T00:00:00.000Z',
  packs: [
    pack(1, 'Easter', 'Series', ['spring']),
    pack(2, 'Advent', 'Series', ['winter']),
    pack(3, 'Frost', 'Motions', ['winter']),
  ],
  home: { featured: 'easter', rows: [{ id: 'new', title: 'New', query: { kind: 'newest', limit: 8 } }] },
  sections: [
    {
      id: 'series',
      label: 'Series',
      icon: 'BookOpen',
      rows: [{ title: 'All series', query: { kind: 'kindIs', value: 'Series' } }],
    },
  ],
  pages: [{ slug: 'about', title: 'About', body: 'Who we are.' }],
}
