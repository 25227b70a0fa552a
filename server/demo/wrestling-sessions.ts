/*
 * Describes the wrestling sessions of the demo team: their blocks, exercises and possible comments
 * by athletes and the coach. Standing technique and ground work have one version for each style,
 * which the training week selects by the athlete's discipline, while the other sessions are the
 * same for both styles. Braces in comments hold a masculine and a feminine ending, so
 * `прош{ёл|ла}` stands for "прошёл" or "прошла". Cancellations find a session by its name, but the
 * ban on full contact compares the objects themselves.
 */
import {
  type BlockTemplate,
  coolDown,
  type ExerciseTemplate,
  type SessionTemplate,
  type Style,
  warmUp,
} from './session-template'

/**
 * Shared by both styles, so a cancellation with this session name matches either of them. Only its
 * `login` can limit it to one athlete.
 */
const standing = {
  name: 'Техника в стойке',
  startsAt: '17:30',
  workoutType: 'wrestling',
  strain: 0.35,
} as const

/**
 * Creates the closing block of standing technique. Only the task differs between the styles, and
 * it becomes part of the exercise name. The 4 rounds of 3 minutes fill 12 of the 20 minutes, which
 * leaves 8 for breaks and changes of partner.
 */
const boutsWithTask = (task: string): BlockTemplate => ({
  name: 'Схватки по заданию',
  type: 'metabolic',
  priority: 4,
  minutes: 20,
  rpe: 8,
  exercises: [{ name: `Раунды: ${task}`, sets: 4, setMinutes: 3, rpe: 8 }],
})

/**
 * `Record<Style, …>` makes the compiler demand a session for each style. An athlete whose
 * discipline isn't "Греко-римская борьба" gets the freestyle version. Exercises are measured
 * either in minutes for each set or in repetitions: the three freestyle techniques take (6 + 5 +
 * 5) × 2 = 32 of 40 minutes, while the throw with the dummy has 5 sets of 6 repetitions and no
 * time.
 */
export const standingTechnique: Record<Style, SessionTemplate> = {
  freestyle: {
    ...standing,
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
            setMinutes: 2,
            rpe: 6,
            notes: 'Смена партнёра каждый раунд',
          },
          { name: 'Проход в две ноги от сбива рук', sets: 5, setMinutes: 2, rpe: 6 },
          { name: 'Защита: отброс ног и забегание', sets: 5, setMinutes: 2, rpe: 7 },
        ],
      },
      boutsWithTask('атака на первых 30 секундах'),
    ],
    athleteComments: [
      'Проход в одну ногу пошёл, когда начал{|а} заходить с шага, а не с места.',
      'Чувствовал{|а} дистанцию, два раза поймал{|а} на встречном.',
      'Сбив рук и сразу проход: партнёр не успевал отбросить ноги.',
      'Смена партнёров помогла, каждый защищается по-своему.',
    ],
    coachComments: [
      'В стойке стал{|а} смелее, но после атаки задерживается на колене. Продолжаем.',
      'Заходит чище. Добавим скорость входа.',
    ],
  },
  'greco-roman': {
    ...standing,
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
            setMinutes: 2,
            rpe: 6,
            notes: 'Смена партнёра каждый раунд',
          },
          { name: 'Бросок прогибом с манекеном', sets: 5, reps: 6, rpe: 7 },
          { name: 'Перевод рывком за руку', sets: 5, setMinutes: 2, rpe: 6 },
        ],
      },
      boutsWithTask('вытеснение за ковёр'),
    ],
    athleteComments: [
      'Рывок за руку стал резче, партнёр не успевал отшагнуть.',
      'Прогиб с манекеном ровный, мост держу.',
      'Захват беру первым, когда голова давит раньше рук.',
      'Рывок за руку получается уже с обеих сторон.',
    ],
    coachComments: [
      'Свой захват берёт первым. Теперь нужен бросок, а не только давление.',
      'Локти держит прижатыми, корпус не отдаёт.',
    ],
  },
}

/**
 * Both styles spread these values first, so a field written after the spread would replace the
 * shared one. Among the wrestling sessions, only sparring and control bouts have a higher strain.
 */
const onTheGround = { name: 'Партер', startsAt: '17:30', workoutType: 'wrestling', strain: 0.55 } as const

/**
 * Creates a circuit training. Rope climbing is the second of its three exercises in both wrestling styles.
 */
const circuit = (first: ExerciseTemplate, last: ExerciseTemplate): BlockTemplate => ({
  name: 'Круговая на выносливость',
  type: 'conditioning',
  priority: 3,
  minutes: 20,
  rpe: 8,
  notes: '3 круга, пульс у ПАНО, без провала темпа',
  exercises: [first, { name: 'Канат без ног', sets: 3, reps: 2, rpe: 8 }, last],
})

/**
 * The exercises passed to `circuit` must have 3 sets, like the rope climbing between them, because
 * its notes promise 3 rounds. In the freestyle version, the techniques take 6 × 2 + 5 × 2 + 5 ×
 * 1.5 = 29.5 of 35 minutes.
 */
export const groundWork: Record<Style, SessionTemplate> = {
  freestyle: {
    ...onTheGround,
    blocks: [
      warmUp('Мосты, перевороты, борьба за руки на коленях'),
      {
        name: 'Перевороты и удержания',
        type: 'technical',
        priority: 3,
        minutes: 35,
        rpe: 6,
        exercises: [
          { name: 'Накат в обе стороны', sets: 6, setMinutes: 2, rpe: 6 },
          { name: 'Скрещивание голеней', sets: 5, setMinutes: 2, rpe: 6 },
          { name: 'Выход наверх из-под захвата', sets: 5, setMinutes: 1.5, rpe: 7 },
        ],
      },
      circuit(
        { name: 'Броски набивного мяча', sets: 3, reps: 15, rpe: 7 },
        { name: 'Берпи с выпрыгиванием', sets: 3, reps: 12, rpe: 8 },
      ),
    ],
    athleteComments: [
      'Накат пошёл в обе стороны.',
      'Из-под захвата выходил{|а} почти каждый раз.',
      'Круговую прош{ёл|ла} ровно, пульс падал быстро.',
    ],
    coachComments: [
      'Партер закрыт хорошо, накат в обе стороны.',
      'На круговой не сбавляет, дыхание восстанавливает сразу.',
    ],
  },
  'greco-roman': {
    ...onTheGround,
    blocks: [
      warmUp('Мосты, перевороты, отжимания в движении'),
      {
        name: 'Накаты и броски с обратного захвата',
        type: 'technical',
        priority: 3,
        minutes: 35,
        rpe: 6,
        exercises: [
          { name: 'Накат с плотным захватом', sets: 6, setMinutes: 2, rpe: 6 },
          { name: 'Обратный захват: отрыв от ковра', sets: 5, reps: 5, rpe: 8 },
          { name: 'Защита в партере', sets: 6, setMinutes: 1.5, rpe: 6 },
        ],
      },
      circuit(
        { name: 'Тяга гири к поясу', sets: 3, reps: 15, weightFactor: 0.35, rpe: 7 },
        { name: 'Отжимания на брусьях', sets: 3, reps: 15, rpe: 8 },
      ),
    ],
    athleteComments: [
      'Накат с плотным захватом идёт в обе стороны.',
      'Отрыв от ковра стал увереннее.',
      'Круговую прошёл ровно, канат без остановок.',
    ],
    coachComments: ['Обратный захват держит, отрывает чисто.', 'В защите терпит и не ложится на бок.'],
  },
}

/**
 * The list of full-contact sessions contains this very object, and injured athletes are kept out
 * by comparing references. A copy made with a spread would no longer be recognized, even with the
 * same name. The name can be changed here alone, because the cancellation for one athlete reads it
 * from this object. Bouts and finishes take 5 × 6 + 6 × 0.5 = 33 of the 45 minutes.
 */
export const sparring: SessionTemplate = {
  name: 'Спарринги',
  startsAt: '17:30',
  workoutType: 'wrestling',
  strain: 0.9,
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
        { name: 'Схватки 2×3 мин', sets: 5, setMinutes: 6, rpe: 9, notes: 'Пульс к началу ниже 130' },
        { name: 'Концовка при счёте 0:1', sets: 6, setMinutes: 0.5, rpe: 9 },
      ],
    },
    coolDown,
  ],
  athleteComments: [
    'Темп держал{|а} до конца, последние схватки даже легче первых.',
    'С тяжёлым партнёром устоял{|а} на ногах.',
    'Концовки при 0:1 чаще отыгрывал{|а}.',
    'Пульс падал быстро, к началу схватки был 120.',
  ],
  coachComments: [
    'Первую минуту отдаёт сопернику. К старту нужен активный заход.',
    'Держит темп лучше, чем месяц назад.',
  ],
}

/**
 * Not a full-contact session, so an injury alone doesn't cancel it. The exercises name no
 * particular technique, which lets both styles share them. They take 5 × 3 + 5 × 2.5 = 27.5 of 35
 * minutes.
 */
export const combinations: SessionTemplate = {
  name: 'Комбинации и контратака',
  startsAt: '17:30',
  workoutType: 'wrestling',
  strain: 0.3,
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
          sets: 5,
          setMinutes: 3,
          rpe: 6,
          notes: 'Снять на видео два последних повтора',
        },
        { name: 'Контратака после срыва захвата', sets: 5, setMinutes: 2.5, rpe: 6 },
      ],
    },
    coolDown,
  ],
  athleteComments: [
    'Связка пошла слитно, без паузы после захвата.',
    'Контратака получается, когда не тороплюсь.',
    'Посмотрел{|а} видео: корпус ещё поднимаю рано.',
  ],
  coachComments: [
    'Связки пошли без паузы, добавим сопротивление.',
    'На контратаке ждёт момента, а не угадывает.',
  ],
}

/**
 * The last entry of the training week, so it falls on yesterday: offset -1 becomes (-1 + 7) % 7 =
 * 6. Like sparring, it is recognized as full contact by reference and must not be replaced by a
 * copy. The closing block is a note without exercises. It asks for one success and one mistake,
 * and the athlete comments follow that pattern, so change them together.
 */
export const controlBouts: SessionTemplate = {
  name: 'Контрольные схватки',
  startsAt: '11:00',
  workoutType: 'wrestling',
  strain: 0.85,
  blocks: [
    warmUp('Как перед стартом, по своему плану', 20),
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
          setMinutes: 6,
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
  athleteComments: [
    'Удачно: забрал{|а} два балла в первую минуту. Ошибка: отдал{|а} захват в концовке.',
    'Удачно: к третьей схватке хватило сил. Ошибка: рано пош{ёл|ла} в атаку.',
    'Удачно: держал{|а} счёт. Ошибка: стоял{|а} у края ковра.',
  ],
  coachComments: [
    'Счёт ведёт грамотно, в концовке не отступает.',
    'К третьей схватке поднимает голову. Над этим работаем.',
  ],
}
