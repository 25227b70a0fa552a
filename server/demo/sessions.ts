/** The sessions of the team's week, as the coaches write them down. */

export interface ExerciseRecipe {
  name: string
  sets: number
  /**
   * Each exercise below gives either repetitions or `round`, not both: squats are 5 sets of 4,
   * single-leg takedowns 6 sets of 2.5 minutes.
   */
  reps?: number
  /** Minutes of one set, where time is counted in place of repetitions. */
  round?: number
  /** Part of the athlete's weight class on the bar. */
  load?: number
  /**
   * The effort of this exercise alone, which may differ from that of its block: the farmer's walk
   * has 7 and the bridge 5 in a block of 6.
   */
  rpe?: number
  notes?: string
}

export interface BlockRecipe {
  name: string
  type: string
  priority: number
  /**
   * The length of the whole block with its pauses, so it exceeds the sum of the timed sets. Four
   * rounds of 3 minutes take 12 minutes of a 20-minute block.
   */
  minutes: number
  rpe: number
  /**
   * Set below only on blocks that list no exercises, such as the run, the pool, the cool-down and
   * the talk after the bouts. The warm-up has no exercises either, but goes without it.
   */
  rowKind?: string
  notes?: string
  exercises?: ExerciseRecipe[]
}

export interface SessionRecipe {
  name: string
  /**
   * A clock time without a date, so that the same recipe can be used in every week.
   */
  startsAt: string
  /** What a watch calls such a session. */
  workoutType: string
  blocks: BlockRecipe[]
}

export type Style = 'freestyle' | 'greco-roman'

/**
 * Returns a new block on each call. Only the notes differ between sessions; the 15 minutes and the
 * effort of 3 are the same everywhere.
 */
const warmUp = (notes: string): BlockRecipe => ({
  name: 'Разминка',
  type: 'activation',
  priority: 2,
  minutes: 15,
  rpe: 3,
  notes,
})

/**
 * One object that the run, recovery, sparring and combination sessions share. A change to it, also
 * at run time, shows in all four.
 */
const coolDown: BlockRecipe = {
  name: 'Заминка и растяжка',
  type: 'mobility',
  priority: 1,
  minutes: 10,
  rpe: 2,
  rowKind: 'recovery',
  notes: 'Дыхание, бёдра, плечевой пояс',
}

/**
 * The blocks add up to 15 + 45 + 15 = 75 minutes, from 10:00 to 11:15. Loads are multiples of the
 * weight class: for an athlete in the 74 kg class, squats at 1.45 mean 107.3 kg. Pull-ups and the
 * bridge have no load because there is no bar.
 */
const legStrength: SessionRecipe = {
  name: 'Сила: ноги и хват',
  startsAt: '10:00',
  workoutType: 'strength',
  blocks: [
    warmUp('Велотренажёр 5 мин / мобильность тазобедренных / 2 подводящих подхода'),
    {
      name: 'Силовой блок',
      type: 'strength',
      priority: 5,
      minutes: 45,
      rpe: 8,
      notes: 'Отдых 2–3 мин, последние повторы чистые',
      exercises: [
        { name: 'Приседания со штангой', sets: 5, reps: 4, load: 1.45, rpe: 8, notes: 'Темп 3-1-1' },
        { name: 'Румынская тяга', sets: 4, reps: 6, load: 1.2, rpe: 7 },
        { name: 'Подтягивания на полотенцах', sets: 4, reps: 8, rpe: 8, notes: 'Без рывка, полный вис' },
      ],
    },
    {
      name: 'Хват и шея',
      type: 'strength',
      priority: 3,
      minutes: 15,
      rpe: 6,
      exercises: [
        { name: 'Прогулка фермера', sets: 4, round: 1, load: 0.5, rpe: 7, notes: '40 метров с гирями' },
        { name: 'Борцовский мост', sets: 3, round: 1, rpe: 5 },
      ],
    },
  ],
}

/**
 * Both styles keep the same name, start and block lengths, 75 minutes in all, and differ in the
 * exercises. The timed sets have to fit their block: in freestyle, 6 × 2.5 + 5 × 2.5 + 5 × 2 gives
 * 37.5 of 40 minutes. In Greco-Roman, the dummy throws are counted in repetitions, and the timed
 * sets take 25 minutes.
 */
const standingTechnique: Record<Style, SessionRecipe> = {
  freestyle: {
    name: 'Техника в стойке',
    startsAt: '17:30',
    workoutType: 'wrestling',
    blocks: [
      warmUp('Акробатика, борцовские передвижения'),
      {
        name: 'Проходы в ноги',
        type: 'technical',
        priority: 4,
        minutes: 40,
        rpe: 6,
        notes: 'Работа в ТР: чистый вход важнее броска',
        exercises: [
          {
            name: 'Проход в одну ногу с подсечкой',
            sets: 6,
            round: 2.5,
            rpe: 6,
            notes: 'Смена партнёра каждый раунд',
          },
          { name: 'Проход в две ноги от сбива рук', sets: 5, round: 2.5, rpe: 6 },
          { name: 'Защита: отброс ног и забегание', sets: 5, round: 2, rpe: 7 },
        ],
      },
      {
        name: 'Схватки по заданию',
        type: 'metabolic',
        priority: 4,
        minutes: 20,
        rpe: 8,
        exercises: [{ name: 'Раунды: атака на первых 30 секундах', sets: 4, round: 3, rpe: 8 }],
      },
    ],
  },
  'greco-roman': {
    name: 'Техника в стойке',
    startsAt: '17:30',
    workoutType: 'wrestling',
    blocks: [
      warmUp('Акробатика, забегания на мосту'),
      {
        name: 'Борьба за захват',
        type: 'technical',
        priority: 4,
        minutes: 40,
        rpe: 6,
        notes: 'Работа в ТР: голова давит, локти прижаты',
        exercises: [
          {
            name: 'Вход в захват туловища',
            sets: 6,
            round: 2.5,
            rpe: 6,
            notes: 'Смена партнёра каждый раунд',
          },
          { name: 'Бросок прогибом с манекеном', sets: 5, reps: 6, rpe: 7 },
          { name: 'Перевод рывком за руку', sets: 5, round: 2, rpe: 6 },
        ],
      },
      {
        name: 'Схватки по заданию',
        type: 'metabolic',
        priority: 4,
        minutes: 20,
        rpe: 8,
        exercises: [{ name: 'Раунды: вытеснение за ковёр', sets: 4, round: 3, rpe: 8 }],
      },
    ],
  },
}

/**
 * Each style has 70 minutes. The circuit's notes promise three laps, so each of its exercises has
 * 3 sets; changing one number without the other would contradict the text. In freestyle, the timed
 * sets of the first block take 15 + 10 + 9 = 34 of its 35 minutes.
 */
const groundWork: Record<Style, SessionRecipe> = {
  freestyle: {
    name: 'Партер',
    startsAt: '17:30',
    workoutType: 'wrestling',
    blocks: [
      warmUp('Мосты, перевороты, борьба за руки на коленях'),
      {
        name: 'Перевороты и удержания',
        type: 'technical',
        priority: 3,
        minutes: 35,
        rpe: 6,
        exercises: [
          { name: 'Накат в обе стороны', sets: 6, round: 2.5, rpe: 6 },
          { name: 'Скрещивание голеней', sets: 5, round: 2, rpe: 6 },
          { name: 'Выход наверх из-под захвата', sets: 6, round: 1.5, rpe: 7 },
        ],
      },
      {
        name: 'Круговая на выносливость',
        type: 'conditioning',
        priority: 3,
        minutes: 20,
        rpe: 7,
        notes: '3 круга, пульс у ПАНО, без провала темпа',
        exercises: [
          { name: 'Броски набивного мяча', sets: 3, reps: 15, rpe: 7 },
          { name: 'Канат без ног', sets: 3, reps: 2, rpe: 8 },
          { name: 'Берпи с выпрыгиванием', sets: 3, reps: 12, rpe: 7 },
        ],
      },
    ],
  },
  'greco-roman': {
    name: 'Партер',
    startsAt: '17:30',
    workoutType: 'wrestling',
    blocks: [
      warmUp('Мосты, перевороты, отжимания в движении'),
      {
        name: 'Накаты и броски с обратного захвата',
        type: 'technical',
        priority: 3,
        minutes: 35,
        rpe: 7,
        exercises: [
          { name: 'Накат с плотным захватом', sets: 6, round: 2.5, rpe: 6 },
          { name: 'Обратный захват: отрыв от ковра', sets: 5, reps: 5, rpe: 8 },
          { name: 'Защита в партере', sets: 6, round: 1.5, rpe: 7 },
        ],
      },
      {
        name: 'Круговая на выносливость',
        type: 'conditioning',
        priority: 3,
        minutes: 20,
        rpe: 7,
        notes: '3 круга, пульс у ПАНО, без провала темпа',
        exercises: [
          { name: 'Тяга гири к поясу', sets: 3, reps: 15, load: 0.35, rpe: 7 },
          { name: 'Канат без ног', sets: 3, reps: 2, rpe: 8 },
          { name: 'Отжимания на брусьях', sets: 3, reps: 15, rpe: 7 },
        ],
      },
    ],
  },
}

/**
 * The distance stands only in the block's name, so it has to be changed together with the minutes:
 * 6 km in 36 minutes is a pace of 6 minutes per kilometre. There is no warm-up, and the cool-down
 * brings the session to 46 minutes.
 */
const run: SessionRecipe = {
  name: 'Кросс',
  startsAt: '08:00',
  workoutType: 'outdoor-run',
  blocks: [
    {
      name: 'Кросс 6 км',
      type: 'conditioning',
      priority: 3,
      minutes: 36,
      rpe: 5,
      rowKind: 'workout',
      notes: 'HR 135–150, можно разговаривать',
    },
    coolDown,
  ],
}

/**
 * Both blocks have an effort of 2, which keeps the second session of the light day easy. It lasts
 * 30 + 10 = 40 minutes.
 */
const recovery: SessionRecipe = {
  name: 'Восстановление',
  startsAt: '18:00',
  workoutType: 'pool-swimming',
  blocks: [
    {
      name: 'Бассейн',
      type: 'recovery',
      priority: 2,
      minutes: 30,
      rpe: 2,
      rowKind: 'workout',
      notes: 'Спокойно, без ускорений',
    },
    coolDown,
  ],
}

/**
 * The bouts take 5 × 6 = 30 minutes and the final-seconds drill 6 × 1 = 6, which leaves 9 of the
 * 45 minutes for pauses. One set is a full bout of two 3-minute periods, hence a `round` of 6.
 */
const sparring: SessionRecipe = {
  name: 'Спарринги',
  startsAt: '17:30',
  workoutType: 'wrestling',
  blocks: [
    warmUp('Борьба за захват, лёгкие схватки 2 мин'),
    {
      name: 'Спарринги',
      type: 'metabolic',
      priority: 5,
      minutes: 45,
      rpe: 9,
      notes: 'Три партнёра: свой вес, тяжелее, свежий',
      exercises: [
        { name: 'Схватки 2×3 мин', sets: 5, round: 6, rpe: 9, notes: 'Пульс к началу ниже 130' },
        { name: 'Концовка: 30 секунд при счёте 0:1', sets: 6, round: 1, rpe: 9 },
      ],
    },
    coolDown,
  ],
}

/**
 * The sprints are 8 sets of half a minute, so only 4 of their 12 minutes are work and the rest is
 * recovery. The explosive lifts come before them, and the whole session takes 15 + 35 + 12 = 62
 * minutes.
 */
const power: SessionRecipe = {
  name: 'Скоростно-силовая',
  startsAt: '10:00',
  workoutType: 'strength',
  blocks: [
    warmUp('Скакалка, прыжковая лестница'),
    {
      name: 'Взрывная сила',
      type: 'CNS_high',
      priority: 4,
      minutes: 35,
      rpe: 8,
      notes: 'Скорость упала — подход закончен',
      exercises: [
        { name: 'Взятие штанги на грудь', sets: 5, reps: 3, load: 0.95, rpe: 8 },
        { name: 'Прыжки на тумбу', sets: 5, reps: 5, rpe: 7 },
        {
          name: 'Броски манекена на скорость',
          sets: 6,
          reps: 5,
          rpe: 8,
          notes: 'Отдых до полного восстановления',
        },
      ],
    },
    {
      name: 'Ускорения',
      type: 'speed',
      priority: 3,
      minutes: 12,
      rpe: 8,
      exercises: [{ name: 'Ускорения 20 м', sets: 8, round: 0.5, rpe: 8 }],
    },
  ],
}

/**
 * Athletes drill their own favourite combination here, so one recipe serves both styles. The sets
 * take 18 + 15 = 33 of the block's 35 minutes.
 */
const combinations: SessionRecipe = {
  name: 'Комбинации и контратака',
  startsAt: '17:30',
  workoutType: 'wrestling',
  blocks: [
    warmUp('Игра в касания, борцовские стойки'),
    {
      name: 'Связки',
      type: 'technical',
      priority: 4,
      minutes: 35,
      rpe: 6,
      exercises: [
        {
          name: 'Своя коронная связка',
          sets: 6,
          round: 3,
          rpe: 6,
          notes: 'Снять на видео два последних повтора',
        },
        { name: 'Контратака после срыва захвата', sets: 6, round: 2.5, rpe: 7 },
      ],
    },
    coolDown,
  ],
}

/**
 * Three bouts of 6 minutes fill 18 of the 40 minutes, and the talks with the coach between them
 * need the rest. The last block is a note with an effort of 1, not physical work.
 */
const controlBouts: SessionRecipe = {
  name: 'Контрольные схватки',
  startsAt: '11:00',
  workoutType: 'wrestling',
  blocks: [
    warmUp('Как перед стартом: 20 минут по своему плану'),
    {
      name: 'Контрольные схватки',
      type: 'metabolic',
      priority: 5,
      minutes: 40,
      rpe: 9,
      notes: 'Судья, счёт, угловой тренер',
      exercises: [
        {
          name: 'Схватка по правилам',
          sets: 3,
          round: 6,
          rpe: 9,
          notes: 'Между схватками разбор с тренером',
        },
      ],
    },
    {
      name: 'Разбор у ковра',
      type: 'technical',
      priority: 1,
      minutes: 15,
      rpe: 1,
      rowKind: 'note',
      notes: 'Записать в дневник один удачный момент и одну ошибку',
    },
  ],
}

export interface DayRecipe {
  label: string
  notes: string
  /** How much the day takes out of an athlete, from 0 to 1. */
  strain: number
  /**
   * A function because some days depend on the style. Days with the same training for everyone
   * ignore the argument. The recipes returned are the shared constants above, not copies, so
   * callers must not change them.
   */
  sessions: (style: Style) => SessionRecipe[]
}

/** The week as seen from today, which is its first day; null is the day off. */
export const WEEK: readonly (DayRecipe | null)[] = [
  {
    label: 'Сила и стойка',
    notes: 'Утром зал, вечером ковёр.\nМежду тренировками поесть и полежать не меньше часа.',
    strain: 0.75,
    // Listed in order of time: strength ends at 11:15 and wrestling starts at 17:30, which leaves
    // room for the rest that the notes ask for.
    sessions: style => [legStrength, standingTechnique[style]],
  },
  {
    label: 'Партер',
    notes: 'Наколенники обязательны.',
    strain: 0.55,
    sessions: style => [groundWork[style]],
  },
  {
    label: 'Кросс и восстановление',
    notes: 'Лёгкий день: не добавляйте от себя.',
    strain: 0.25,
    // The run at 08:00 comes before the pool at 18:00, and neither goes above an effort of 5.
    sessions: () => [run, recovery],
  },
  {
    label: 'Спарринги',
    notes: 'Взвешивание до разминки. Каппа, чистая форма, вода на месте.',
    strain: 0.9,
    sessions: () => [sparring],
  },
  {
    label: 'Скорость и связки',
    notes: 'Качество важнее объёма.',
    strain: 0.65,
    sessions: () => [power, combinations],
  },
  null,
  {
    label: 'Контрольные схватки',
    notes: 'Приходим за 40 минут. Пары вывешены у входа в зал.',
    strain: 0.85,
    // The start is at 11:00, so the 40 minutes in the notes mean arriving at 10:20. The two times
    // have to be changed together.
    sessions: () => [controlBouts],
  },
]

/**
 * Returns the recipe for a day counted from today, where 0 is today and negative numbers are past
 * days. The week repeats in both directions, and null means that there is no training.
 */
export function getDayRecipe(offset: number): DayRecipe | null {
  // In JavaScript, the remainder of a negative number is negative, so 7 is added before the second
  // remainder. For yesterday, -1 % 7 is -1, then 6, which is the day of the control bouts. For -9
  // it is -2, then 5, the day off.
  return WEEK[((offset % 7) + 7) % 7] ?? null
}
