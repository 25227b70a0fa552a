import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path/posix'
import { pathToFileURL } from 'node:url'

/**
 * The layers of `src/`. A file may import from the folders of its own layer and of the layers listed before
 * it.
 */
const LAYERS = [
  ['types', 'settings'],
  ['lib', 'config'],
  ['api', 'storage', 'sync', 'telemetry', 'privacy', 'integrations'],
  ['screens'],
  ['main'],
]

/** The only file of `src/screens/app/` whose types other screens may import. It declares `MobileApp`. */
const CONTROLLER_FILE = 'src/screens/app/mobile-app.ts'

/** The folders of `src/` from which the server and the simulated phone may import. */
const ALLOWED_FOLDERS = { server: ['types', 'lib'], phone: ['types', 'lib'] }

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const violations = checkImports(loadSources(['src', 'server', 'phone']))
  for (const violation of violations) console.error(violation)
  if (violations.length > 0) process.exitCode = 1
}

/**
 * Returns a message for each forbidden import and for each import cycle. Type-only imports may form cycles,
 * because the build removes them.
 * @param {Record<string, string>} sources each file's path and text
 * @returns {string[]}
 */
export function checkImports(sources) {
  /** @type {Map<string, string[]>} */
  const imports = new Map()
  /** @type {string[]} */
  const forbiddenImports = []
  for (const [file, text] of Object.entries(sources)) {
    const types = listTypeImports(file, text, sources)
    const values = listValueImports(file, text, sources)
    const forbiddenTargets = [
      ...types.filter(target => !mayImportTypes(file, target)),
      ...values.filter(target => !mayImport(file, target)),
    ]
    forbiddenImports.push(...forbiddenTargets.map(target => `${file} must not import ${target}`))
    imports.set(file, values)
  }
  return [...forbiddenImports, ...findCycles(imports), ...findCycles(groupByScreenFolder(imports))]
}

/**
 * Merges the imports of all files in a folder of `src/screens/`, so that cycles between these folders can be
 * found. Files outside them are left out.
 * @param {Map<string, string[]>} imports
 * @returns {Map<string, string[]>}
 */
function groupByScreenFolder(imports) {
  /** @type {Map<string, string[]>} */
  const grouped = new Map()
  /** @param {string} file */
  const getScreenFolder = file => /^src\/screens\/[^/]+(?=\/)/.exec(file)?.[0]
  for (const [file, targets] of imports) {
    const folder = getScreenFolder(file)
    if (!folder) continue
    const importedFolders = targets
      .map(getScreenFolder)
      .filter(target => target !== undefined && target !== folder)
    grouped.set(folder, [
      ...new Set([...(grouped.get(folder) ?? []), .../** @type {string[]} */ (importedFolders)]),
    ])
  }
  return grouped
}

/**
 * @param {string} file
 * @param {string} target
 */
function mayImportTypes(file, target) {
  return (target === CONTROLLER_FILE && file.startsWith('src/screens/')) || mayImport(file, target)
}

/**
 * @param {string} file
 * @param {string} target
 */
function mayImport(file, target) {
  const [topFolder = '', folder = ''] = splitPath(file)
  const [targetTopFolder = '', targetFolder = '', targetScreenFolder = ''] = splitPath(target)
  // `screens/app` imports all other screens. A screen that imported it would depend on all of them.
  if (targetFolder === 'screens' && targetScreenFolder === 'app' && !isMainOrAppScreen(file)) return false
  if (topFolder === 'src') return targetTopFolder === 'src' && getLayer(targetFolder) <= getLayer(folder)
  if (targetTopFolder !== 'src') return topFolder === targetTopFolder
  return ALLOWED_FOLDERS[/** @type {keyof typeof ALLOWED_FOLDERS} */ (topFolder)].includes(targetFolder)
}

/** @param {string} file */
function isMainOrAppScreen(file) {
  return file === 'src/main.ts' || file.startsWith('src/screens/app/')
}

/** @param {string} file */
function splitPath(file) {
  return file.replace(/\.ts$/, '').split('/')
}

/** @param {string} folder */
function getLayer(folder) {
  const layer = LAYERS.findIndex(folders => folders.includes(folder))
  if (layer < 0) throw new Error(`src/${folder} has no layer yet: add it to the table in scripts/imports.js`)
  return layer
}

/**
 * @param {Map<string, string[]>} imports
 * @returns {string[]}
 */
function findCycles(imports) {
  /** @type {string[]} */
  const cycles = []
  const finished = new Set()

  /** @param {string} file @param {string[]} path */
  const visit = (file, path) => {
    if (path.includes(file)) {
      cycles.push(`Imports run in a circle: ${[...path.slice(path.indexOf(file)), file].join(' -> ')}`)
      return
    }
    if (finished.has(file)) return
    for (const target of imports.get(file) ?? []) visit(target, [...path, file])
    finished.add(file)
  }

  for (const file of imports.keys()) visit(file, [])
  return cycles
}

/**
 * @param {string} file
 * @param {string} text
 * @param {Record<string, string>} sources
 * @returns {string[]}
 */
function listTypeImports(file, text, sources) {
  const statements = text.matchAll(/^(?:import|export)\s+type\s[\w$*\s{},]+\sfrom\s+'(\.[^']+)'/gm)
  return findImportedFiles(file, [...statements], sources)
}

/**
 * @param {string} file
 * @param {string} text
 * @param {Record<string, string>} sources
 * @returns {string[]}
 */
function listValueImports(file, text, sources) {
  const statements = text.matchAll(/^(?:import|export)\s+(?!type\s)(?:[\w$*\s{},]+\sfrom\s+)?'(\.[^']+)'/gm)
  const calls = text.matchAll(/\bimport\('(\.[^']+)'\)/g)
  return findImportedFiles(file, [...statements, ...calls], sources)
}

/**
 * @param {string} file
 * @param {RegExpMatchArray[]} matches the import statements; the first group is the imported path
 * @param {Record<string, string>} sources
 * @returns {string[]}
 */
function findImportedFiles(file, matches, sources) {
  return matches
    .map(([, address = '']) => join(dirname(file), address))
    .flatMap(path => [path, `${path}.ts`, `${path}/index.ts`].filter(candidate => candidate in sources))
}

/**
 * @param {string[]} folders
 * @returns {Record<string, string>}
 */
function loadSources(folders) {
  const files = folders.flatMap(folder =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(name =>
      join(folder, name.replaceAll('\\', '/')),
    ),
  )
  const sources = files.filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  return Object.fromEntries(sources.map(file => [file, readFileSync(file, 'utf8')]))
}
