/*
 * Supplies ready-made push states, which the push code publishes as they are, and one separate
 * message. The phase drives the logic, while the message tells apart states that share a phase.
 */
import type { PushState } from '../types/push'

/**
 * `enablePush` registers only from the phases `off`, `denied` and `error`, so changing a phase
 * here also changes whether the user can enable notifications.
 */
export const PUSH_STATES = {
  off: { phase: 'off', message: 'Уведомления выключены' },
  checking: { phase: 'off', message: 'Проверяем подключение уведомлений…' },
  unsupported: { phase: 'unsupported', message: 'Уведомления доступны в мобильном приложении' },
  notConfigured: {
    phase: 'unavailable',
    message: 'Доставка уведомлений пока не подключена для этой сборки',
  },
  checkFailed: {
    phase: 'unavailable',
    message: 'Не удалось проверить подключение уведомлений. Повторите при наличии интернета',
  },
  enabling: { phase: 'enabling', message: 'Подключаем уведомления…' },
  enabled: { phase: 'enabled', message: 'Уведомления включены' },
  denied: { phase: 'denied', message: 'Уведомления запрещены в настройках телефона' },
  enablingFailed: {
    phase: 'error',
    message: 'Не удалось включить уведомления. Проверьте интернет и повторите',
  },
  disablingFailed: {
    phase: 'error',
    message:
      'Не удалось отключить уведомления. Выключите их в настройках телефона и повторите при наличии интернета',
  },
} as const satisfies Record<string, PushState>

/**
 * Replaces only the message of the current state, whose phase stays.
 */
export const TARGET_UNAVAILABLE_MESSAGE = 'Это уведомление больше недоступно для текущего аккаунта'
