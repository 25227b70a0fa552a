/*
 * Describes four training sessions outside wrestling as plain data: heavy strength, explosive
 * strength, a run and a swim. The demo health code reads `workoutType` to pick a heart rate range
 * and `distanceMeters` to decide whether a recording has speed and pace. Athlete comments may
 * contain braces with two word endings, the masculine one first and the feminine one second, so
 * `Выспал{ся|ась}` stands for «Выспался» or «Выспалась».
 */
import { coolDown, type SessionTemplate, warmUp } from './session-template'

/**
 * Keep the exercise names in step with `occasions.ts`. It finds the squat and the Romanian
 * deadlift by their exact text, and a renamed exercise silently loses its demo change.
 */
export const legStrength: SessionTemplate = {
  name: 'Сила: ноги и хват',
  startsAt: '10:00',
  workoutType: 'strength',
  strain: 0.4,
  blocks: [
    warmUp('Велотренажёр 5 мин / мобильность тазобедренных / 2 подводящих подхода'),
    {
      name: 'Силовой блок',
      type: 'strength',
      priority: 5,
      minutes: 45,
      rpe: 8,
      notes: 'Присед в темпе 3-1-1, подтягивания без рывка. Отдых 2–3 мин',
      exercises: [
        { name: 'Приседания со штангой', sets: 5, reps: 4, weightFactor: 1.45, rpe: 8 },
        { name: 'Румынская тяга', sets: 4, reps: 6, weightFactor: 1.2, rpe: 7 },
        { name: 'Подтягивания на полотенцах', sets: 4, reps: 8, rpe: 8 },
      ],
    },
    {
      name: 'Хват и шея',
      type: 'strength',
      priority: 3,
      minutes: 15,
      rpe: 6,
      exercises: [
        {
          name: 'Прогулка фермера',
          sets: 4,
          setMinutes: 1,
          weightFactor: 0.5,
          rpe: 7,
          notes: 'Спина прямая, шаг короткий',
        },
        { name: 'Борцовский мост', sets: 3, setMinutes: 1, rpe: 5 },
      ],
    },
  ],
  athleteComments: [
    'В приседе остался запас ещё на повтор.',
    'Хват не «забился», полотенца помогают.',
    'Тяга пошла легко, спина держит.',
    'Спокойная работа, все веса по плану.',
  ],
  coachComments: ['Силовые растут, техника приседа чистая.', 'Хват держит дольше, чем месяц назад.'],
}

/**
 * Shares the workout type `strength` with the leg session, so both get the same heart rate base.
 * Timed sets use fractions of a minute: 0.25 is 15 seconds, so eight sprints take 2 of the block's
 * 15 minutes.
 */
export const power: SessionTemplate = {
  name: 'Скоростно-силовая',
  startsAt: '10:00',
  workoutType: 'strength',
  strain: 0.35,
  blocks: [
    warmUp('Скакалка, прыжковая лестница'),
    {
      name: 'Взрывная сила',
      type: 'CNS_high',
      priority: 4,
      minutes: 35,
      rpe: 8,
      notes: 'Скорость упала — подход закончен. Отдых до полного восстановления',
      exercises: [
        { name: 'Взятие штанги на грудь', sets: 5, reps: 3, weightFactor: 0.95, rpe: 8 },
        { name: 'Прыжки на тумбу', sets: 5, reps: 5, rpe: 7 },
        { name: 'Броски манекена на скорость', sets: 6, reps: 5, rpe: 8 },
      ],
    },
    {
      name: 'Ускорения',
      type: 'speed',
      priority: 3,
      minutes: 15,
      rpe: 8,
      exercises: [{ name: 'Ускорения со сменой направления', sets: 8, setMinutes: 0.25, rpe: 8 }],
    },
  ],
  athleteComments: [
    'Штанга летит, прыжки лёгкие.',
    'Броски быстрые до последнего подхода.',
    'В ускорениях скорость не упала.',
    'Выспал{ся|ась}, и это видно по прыжкам.',
  ],
  coachComments: [
    'Скорость на штанге держалась до последнего подхода.',
    'Толчок стал резче. Переносим это в атаку на ковре.',
  ],
}

/**
 * The run must stay the first block, because `createWorkout` cuts the recording to that block's
 * share of the minutes when a distance is set. A session done exactly as planned gives 36 minutes
 * for 6000 m, about 2.8 m/s or 6 minutes per kilometre.
 */
export const run: SessionTemplate = {
  name: 'Кросс',
  startsAt: '08:00',
  workoutType: 'outdoor-run',
  strain: 0.2,
  distanceMeters: 6000,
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
  athleteComments: [
    'Бежал{|а} и разговаривал{|а}, пульс в коридоре.',
    'Ноги после ковра ожили.',
    'Ровный темп, дышалось легко.',
  ],
  coachComments: ['Бежит ровно, пульс в коридоре.', 'Не гонится за группой, держит свой темп. Так и надо.'],
}

/**
 * Without `distanceMeters` the recording covers the whole session, including the cool-down, and
 * has no speed or pace.
 */
export const recovery: SessionTemplate = {
  name: 'Восстановление',
  startsAt: '18:00',
  workoutType: 'pool-swim',
  strain: 0.05,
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
  athleteComments: [
    'Плечи отпустило, хочется спать.',
    'Проплыл{|а} спокойно, на часы не смотрел{|а}.',
    'После растяжки бёдра мягче.',
  ],
  coachComments: ['Восстанавливается быстрее, чем в начале сбора.'],
}
