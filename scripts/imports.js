import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path/posix'
import { pathToFileURL } from 'node:url'

/** The rooms of `src/`, floor by floor: a file may import from its own floor and from those above its line. */
const FLOORS = [
  ['types', 'settings'],
  ['lib', 'config'],
  ['api', 'storage', 'sync', 'telemetry', 'privacy', 'integrations'],
  ['screens'],
  ['main'],
]

/** The neighbours of `src/` share its records and rules, nothing else. */
const NEIGHBOURS = { server: ['types', 'lib'], phone: ['types', 'lib'] }

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const complaints = checkImports(readSources(['src', 'server', 'phone']))
  for (const complaint of complaints) console.error(complaint)
  if (complaints.length > 0) process.exitCode = 1
}

/**
 * Says which imports go against the arrows between the rooms, and which run in a circle.
 * Type-only imports vanish in the build and are free.
 * @param {Record<string, string>} sources each file's path and text
 * @returns {string[]}
 */
export function checkImports(sources) {
  /** @type {Map<string, string[]>} */
  const imports = new Map()
  for (const [file, text] of Object.entries(sources)) imports.set(file, importedFiles(file, text, sources))

  const againstArrows = [...imports].flatMap(([file, targets]) =>
    targets.filter(target => !mayImport(file, target)).map(target => `${file} must not import ${target}`),
  )
  return [...againstArrows, ...findCircles(imports), ...findCircles(joinScreens(imports))]
}

/**
 * The folders of `src/screens/` as if each were one file: themes that want each other's values in turn can no
 * longer be built one beside the other.
 * @param {Map<string, string[]>} imports
 * @returns {Map<string, string[]>}
 */
function joinScreens(imports) {
  /** @type {Map<string, string[]>} */
  const joined = new Map()
  /** @param {string} file */
  const folderOf = file => /^src\/screens\/[^/]+(?=\/)/.exec(file)?.[0]
  for (const [file, targets] of imports) {
    const folder = folderOf(file)
    if (!folder) continue
    const others = targets.map(folderOf).filter(target => target !== undefined && target !== folder)
    joined.set(folder, [...new Set([...(joined.get(folder) ?? []), .../** @type {string[]} */ (others)])])
  }
  return joined
}

/**
 * @param {string} file
 * @param {string} target
 */
function mayImport(file, target) {
  const [house = '', room = ''] = placeOf(file)
  const [targetHouse = '', targetRoom = '', targetScreen = ''] = placeOf(target)
  // The roof knows every theme, so a theme that called it would know them all.
  if (targetRoom === 'screens' && targetScreen === 'app' && !isUnderRoof(file)) return false
  if (house === 'src') return targetHouse === 'src' && floorOf(targetRoom) <= floorOf(room)
  if (targetHouse !== 'src') return house === targetHouse
  return NEIGHBOURS[/** @type {keyof typeof NEIGHBOURS} */ (house)].includes(targetRoom)
}

/** @param {string} file */
function isUnderRoof(file) {
  return file === 'src/main.ts' || file.startsWith('src/screens/app/')
}

/** @param {string} file */
function placeOf(file) {
  return file.replace(/\.ts$/, '').split('/')
}

/** @param {string} room */
function floorOf(room) {
  const floor = FLOORS.findIndex(rooms => rooms.includes(room))
  if (floor < 0) throw new Error(`src/${room} has no floor yet: add it to the table in scripts/imports.js`)
  return floor
}

/**
 * @param {Map<string, string[]>} imports
 * @returns {string[]}
 */
function findCircles(imports) {
  /** @type {string[]} */
  const circles = []
  const finished = new Set()

  /** @param {string} file @param {string[]} path */
  const visit = (file, path) => {
    if (path.includes(file)) {
      circles.push(`Imports run in a circle: ${[...path.slice(path.indexOf(file)), file].join(' -> ')}`)
      return
    }
    if (finished.has(file)) return
    for (const target of imports.get(file) ?? []) visit(target, [...path, file])
    finished.add(file)
  }

  for (const file of imports.keys()) visit(file, [])
  return circles
}

/**
 * @param {string} file
 * @param {string} text
 * @param {Record<string, string>} sources
 * @returns {string[]}
 */
function importedFiles(file, text, sources) {
  const statements = text.matchAll(/^(?:import|export)\s+(?!type\s)(?:[\w$*\s{},]+\sfrom\s+)?'(\.[^']+)'/gm)
  const calls = text.matchAll(/\bimport\('(\.[^']+)'\)/g)
  return [...statements, ...calls]
    .map(([, address = '']) => join(dirname(file), address))
    .flatMap(path => [path, `${path}.ts`, `${path}/index.ts`].filter(candidate => candidate in sources))
}

/**
 * @param {string[]} folders
 * @returns {Record<string, string>}
 */
function readSources(folders) {
  const files = folders.flatMap(folder =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(name =>
      join(folder, name.replaceAll('\\', '/')),
    ),
  )
  const sources = files.filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  return Object.fromEntries(sources.map(file => [file, readFileSync(file, 'utf8')]))
}
