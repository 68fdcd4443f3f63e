import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { paperShaderNames, paperSource } from './paperShaders.mjs'
import { root } from './prepare.mjs'

const INDEX = 'virtual:shader-modules'
const folder = join(root, 'src/renderer/generative/shaders')
const read = (name) => readFileSync(join(folder, `${name}.glsl`), 'utf8')
/** Files that begin with an underscore are parts of the others. */
const ownNames = () =>
  readdirSync(folder)
    .filter((name) => !name.startsWith('_'))
    .map((name) => basename(name, '.glsl'))

const withParts = (text) => text.replaceAll(/^#include (\w+)$/gm, (_line, part) => withParts(read(`_${part}`)))

const DECLARATION = /^\s*uniform (\w+) (\w+)(?:\[(\d+)\])?;/gm
const wgslType = (type) => (type === 'float' ? 'f32' : `${type}<f32>`)

/** Takes the uniforms out of a program: the two languages declare them differently. */
function split(source) {
  const found = [...source.matchAll(DECLARATION)].map(([, type, name, size]) => [name, { type, name, size }])
  const declared = [...new Map(found).values()]
  return {
    values: declared.filter(({ type }) => type !== 'sampler2D'),
    textures: declared.filter(({ type }) => type === 'sampler2D').map(({ name }) => name),
    body: source.replaceAll(DECLARATION, ''),
  }
}

const member = ({ type, name, size }) => `${type} ${name}${size ? `[${size}]` : ''};`

const toGlsl = ({ values, textures, body }) => `#version 300 es
precision highp float;
precision highp int;
in vec2 vUV;
out vec4 finalColor;
${values.map((value) => `uniform ${member(value)}`).join('\n')}
${textures.map((name) => `uniform sampler2D ${name};`).join('\n')}
${body}`

function toWgsl({ values, textures, body }, translate) {
  const bindings = textures.map(
    (name, index) => `layout(set = 0, binding = ${1 + 2 * index}) uniform texture2D ${name};
layout(set = 0, binding = ${2 + 2 * index}) uniform sampler ${name}Sampler;`,
  )
  const paired = (text, name) => text.replaceAll(new RegExp(`\\b${name}\\b`, 'g'), `sampler2D(${name}, ${name}Sampler)`)
  const source = `#version 450
layout(location = 0) in vec2 vUV;
layout(location = 0) out vec4 finalColor;
layout(set = 0, binding = 0) uniform Params {\n${values.map(member).join('\n')}\n};
${bindings.join('\n')}
${textures.reduce(paired, body)}`
  return adaptNagaFragment(translate({ from: 'glsl', to: 'wgsl', source, parse: { stage: 'fragment' } }))
}

function adaptNagaFragment(wgsl) {
  if (!/var<uniform> global: Params;/.test(wgsl) || !/@fragment\s+fn main\(/.test(wgsl))
    throw new Error('adaptNagaFragment: unexpected naga WGSL shape (uniform block or fragment entry not found)')
  // Several programs measure a pixel inside a branch, as GLSL allows.
  return `diagnostic(off, derivative_uniformity);\n${wgsl.replace(/(@fragment\s+fn) main\(/, '$1 mainFragment(')}`
}

async function makeModule(name) {
  const parts = split(withParts(paperShaderNames.includes(name) ? await paperSource(name) : read(name)))
  const { translate } = await import('naga-wasm')
  return {
    glsl: toGlsl(parts),
    wgsl: toWgsl(parts, translate),
    uniforms: parts.values.map((value) => ({
      name: value.name,
      type: wgslType(value.type),
      size: Number(value.size ?? 1),
    })),
    textures: parts.textures.map((texture) => ({ name: texture, sampler: `${texture}Sampler` })),
  }
}

/** Programs of generators and warps are written once, in GLSL: this makes a chunk of each, for both back ends. */
export function shaderModules() {
  return {
    name: 'shader-modules',
    resolveId: { filter: { id: /^virtual:shader-modules/ }, handler: (id) => `\0${id}` },
    load: {
      filter: { id: /virtual:shader-modules/ },
      async handler(id) {
        const name = id.slice(INDEX.length + 2)
        if (name) return `export default ${JSON.stringify(await makeModule(name))}`
        const loaders = [...ownNames(), ...paperShaderNames].map((one) => `'${one}': () => import('${INDEX}/${one}')`)
        return `export default {\n${loaders.join(',\n')}\n}`
      },
    },
    generateBundle() {
      const library = join(fileURLToPath(import.meta.resolve('@paper-design/shaders')), '../..')
      for (const name of ['LICENSE', 'NOTICE'])
        this.emitFile({
          type: 'asset',
          fileName: `licenses/paper-shaders/${name}`,
          source: readFileSync(join(library, name)),
        })
    },
  }
}
