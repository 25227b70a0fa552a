import type { MobileUser } from '../../src/types/session'

/** How an athlete trains, sleeps and reports. All random data of the athlete depends on this. */
export type Character =
  | 'steady'
  | 'eager'
  | 'overreached'
  | 'cutting weight'
  | 'back from injury'
  | 'never reports'
  | 'short of sleep'

export interface DemoAthlete {
  id: string
  fullName: string
  /** The part of the email address before "@kaldrin.example". */
  login: string
  discipline: string
  /** The weight class in kilograms. The body weight is derived from it. */
  weightClass: number
  restingHr: number
  /** The canteen sees this number instead of the name. */
  serviceNumber: number
  character: Character
  watch: keyof typeof WATCHES | null
}

/**
 * How the data of a watch reaches the app: through the health store of the phone (`apple` and `android`), or
 * directly from the linked watch (`band`).
 */
export const WATCHES = {
  apple: { provider: 'apple-health', sourceDevice: 'Apple Watch' },
  android: { provider: 'health-connect', sourceDevice: 'Health Connect' },
  band: { provider: 'direct-watch', sourceDevice: 'Часы спортсмена' },
} as const

export type Watch = (typeof WATCHES)[keyof typeof WATCHES]

const FREESTYLE = 'Вольная борьба'
const GRECO_ROMAN = 'Греко-римская борьба'
const WOMEN = 'Женская борьба'

const createAthlete = (
  login: string,
  fullName: string,
  discipline: string,
  weightClass: number,
  restingHr: number,
  character: Character,
  watch: DemoAthlete['watch'],
): Omit<DemoAthlete, 'serviceNumber'> => ({
  id: `athlete-${login}`,
  login,
  fullName,
  discipline,
  weightClass,
  restingHr,
  character,
  watch,
})

/** The athletes of the demo team. When the server starts, it prints how to sign in as the first one. */
export const DEMO_ATHLETES: DemoAthlete[] = [
  createAthlete('artyom', 'Артём Гаджиев', FREESTYLE, 74, 52, 'steady', 'android'),
  createAthlete('magomed', 'Магомед Алиханов', FREESTYLE, 86, 50, 'overreached', 'apple'),
  createAthlete('alina', 'Алина Соколова', WOMEN, 57, 55, 'cutting weight', 'apple'),
  createAthlete('ilya', 'Илья Воронцов', GRECO_ROMAN, 97, 54, 'back from injury', 'band'),
  createAthlete('timur', 'Тимур Байсангуров', FREESTYLE, 65, 51, 'never reports', null),
  createAthlete('daria', 'Дарья Мельникова', WOMEN, 62, 56, 'eager', 'android'),
  createAthlete('stepan', 'Степан Орлов', GRECO_ROMAN, 77, 53, 'short of sleep', 'band'),
  createAthlete('zaur', 'Заур Тменов', FREESTYLE, 125, 60, 'steady', 'android'),
  createAthlete('kirill', 'Кирилл Петренко', GRECO_ROMAN, 67, 52, 'eager', 'apple'),
  createAthlete('vera', 'Вера Ким', WOMEN, 50, 57, 'steady', 'apple'),
  createAthlete('ruslan', 'Руслан Хасанов', FREESTYLE, 57, 49, 'steady', 'band'),
  createAthlete('nikita', 'Никита Лебедев', GRECO_ROMAN, 87, 55, 'steady', null),
].map((athlete, index) => ({ ...athlete, serviceNumber: 101 + index * 7 }))

export const HEAD_COACH = 'Сергей Викторович Аксёнов'
export const ASSISTANT_COACH = 'Мурад Исаев'
export const CANTEEN_ID = 'canteen-olimp'

const STAFF: [login: string, fullName: string, role: 'coach' | 'admin' | 'canteen'][] = [
  ['trener', HEAD_COACH, 'coach'],
  ['pomoshnik', ASSISTANT_COACH, 'coach'],
  ['admin', 'Ольга Никитина', 'admin'],
  ['stolovaya', 'Галина Петровна', 'canteen'],
]

export const DEMO_USERS: MobileUser[] = [
  ...STAFF.map(([login, fullName, role]) => createUser(login, fullName, role)),
  ...DEMO_ATHLETES.map(({ id, login, fullName, discipline }) => ({
    ...createUser(login, fullName, 'athlete'),
    athleteId: id,
    sex: isWoman({ discipline }) ? 'female' : 'male',
  })),
]

function createUser(login: string, fullName: string, role: MobileUser['role']): MobileUser {
  return { id: `user-${login}`, fullName, email: `${login}@kaldrin.example`, role, athleteId: null }
}

/** The day of the knee injury, seven weeks ago. */
const INJURY_OFFSET = -49

export function isInjured({ character }: DemoAthlete, offset: number): boolean {
  return character === 'back from injury' && offset >= INJURY_OFFSET
}

export function isWoman({ discipline }: Pick<DemoAthlete, 'discipline'>): boolean {
  return discipline === WOMEN
}
