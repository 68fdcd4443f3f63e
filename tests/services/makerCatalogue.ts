import { createCertificate, Refusal, startMakerService, Stored, type Call } from './makerService.ts'

/** A catalogue that publishes at once what is submitted to it, for one person. `env` points the program at it. */
export async function startMakerCatalogue(folder: string) {
  const { certificate, tls } = createCertificate(folder)
  const packs: object[] = []
  const service = await startMakerService({ '/wp-json/vty/v1/catalog': packs })
  const faults = { refusedUpload: null as RegExp | null }
  const store = ({ path, bytes, headers }: Call) => {
    if (faults.refusedUpload?.test(path))
      return new Refusal(403, Buffer.from('<Error><Message>Access Denied</Message></Error>'))
    const kept = ['content-type', 'cache-control'].flatMap((name) => (headers[name] ? [[name, headers[name]]] : []))
    return void (service.answers[`/vty-content${path}`] = new Stored(bytes, Object.fromEntries(kept)))
  }
  const storage = await startMakerService({ '/*': store }, tls)
  const signedIn = (answer: (json: Call['json']) => object) => (call: Call) =>
    call.headers.authorization === 'Bearer secret' ? answer(call.json) : new Refusal(401)
  Object.assign(service.answers, {
    '/wp-json/vty/v1/token': { token: 'secret', user: { id: 1, email: 'ann@church.example', displayName: 'Ann' } },
    '/api/submissions/presign': signedIn(({ packName, files }) => {
      const paths = (files as { path: string }[]).map(({ path }) => path)
      return {
        presignedUrls: Object.fromEntries(
          paths.map((path) => [path, encodeURI(`${storage.address}/${String(packName)}/${path}`)]),
        ),
      }
    }),
    '/api/site/sweep': signedIn(({ keys }) => {
      for (const key of keys as string[]) delete service.answers[`/vty-content/site/${key}`]
      return { deleted: (keys as string[]).length, invalidationId: 'sweep' }
    }),
    '/api/submissions/finalize': signedIn(
      ({ packName: slug, title: name, categoryIds, contentHints, thumbnailPath }) => {
        const thumbnailUrl = `${service.address}/vty-content/${String(slug)}/${String(thumbnailPath)}`
        packs.push({ slug, name, categoryIds, contentHints, thumbnailUrl, publishedAt: new Date().toISOString() })
        return { submissionId: packs.length, status: 'pending' }
      },
    ),
  })
  const uploaded = () => storage.calls.map(({ path }) => path.split('/').slice(2).join('/'))
  const uploadedJson = (relPath: string) => storage.calls.findLast(({ path }) => path.endsWith(`/${relPath}`))?.json
  return { ...service, faults, uploaded, uploadedJson, env: { ...service.settings, NODE_EXTRA_CA_CERTS: certificate } }
}
