import { createChromiumShell } from '../../host/shell/chromiumShell.ts'
import { takeInstance } from '../../host/shell/singleInstance.ts'

/** A host in a process of its own, for tests that end it in every possible way. */
const [userDataFolder = '', ...argv] = process.argv.slice(2)
const say = (message: object) => process.stdout.write(`${JSON.stringify(message)}\n`)

const instance = await takeInstance(userDataFolder, { argv, cwd: process.cwd() })
if (instance) {
  const pages = () => ({ status: 200, headers: { 'content-type': 'text/html' }, body: '<title>Page</title>' })
  const shell = await createChromiumShell({ userDataFolder, instance, headless: true, pages })
  shell.on('secondLaunch', (launch) => say({ launch }))
  const win = await shell.open({ url: `${shell.ownOrigin}/` })
  win.on('loaded', async () => {
    const before = await win.run(`localStorage.getItem('kept')`)
    await win.run(`localStorage.setItem('kept', 'by the last start')`)
    say({ browserPid: shell.browserPid, port: shell.port, before, scale: await win.run('devicePixelRatio') })
  })
  process.once('SIGTERM', async () => {
    await shell.end()
    say({ ended: true })
  })
} else say({ handedOver: true })
