import { isAppleHealthRuntime } from '../../integrations/apple-health'
import { getDefaultScreenForRole } from '../../lib/selection'
import type { UserRole } from '../../types/session'
import type { AppState, ScreenId } from './state'

export interface ScreenTab {
  id: ScreenId
  label: string
  icon: string
}

const CANTEEN_TABS: readonly ScreenTab[] = [{ id: 'nutrition', label: 'Заказы', icon: '▤' }]

const COACH_TABS: readonly ScreenTab[] = [
  { id: 'dashboard', label: 'Команда', icon: '⌂' },
  { id: 'athletes', label: 'Атлет', icon: '◎' },
  { id: 'inbox', label: 'Входящие', icon: '!' },
  { id: 'plans', label: 'Планы', icon: '▦' },
  { id: 'nutrition', label: 'Питание', icon: '◫' },
  { id: 'calendar', label: 'Старты', icon: '□' },
  { id: 'results', label: 'Факт', icon: '✓' },
]

const ATHLETE_TABS: readonly ScreenTab[] = [
  { id: 'dashboard', label: 'Главная', icon: '⌂' },
  { id: 'readiness', label: 'Готовность', icon: '●' },
  { id: 'watches', label: 'Часы', icon: '◌' },
  { id: 'messages', label: 'Тренер', icon: '✉' },
  { id: 'nutrition', label: 'Питание', icon: '◫' },
  { id: 'calendar', label: 'Старты', icon: '□' },
  { id: 'results', label: 'Факт', icon: '✓' },
]

const ATHLETE_TABS_WITH_APPLE_HEALTH = ATHLETE_TABS.map(tab =>
  tab.id === 'watches' ? { ...tab, label: 'Здоровье' } : tab,
)

/** The screens whose training data can be fetched in small parts. The other screens need a full refresh. */
export const TRAINING_SCREENS: ReadonlySet<ScreenId> = new Set<ScreenId>([
  'dashboard',
  'athletes',
  'inbox',
  'messages',
  'plans',
  'results',
  'readiness',
])

const TABS: Readonly<Record<UserRole, readonly ScreenTab[]>> = {
  admin: COACH_TABS,
  coach: COACH_TABS,
  athlete: ATHLETE_TABS,
  canteen: CANTEEN_TABS,
}

/** Returns the tabs of a role, in the order of the tab bar. */
export function getScreensForRole(role: UserRole | undefined): readonly ScreenTab[] {
  if (!role) return []
  return role === 'athlete' && isAppleHealthRuntime() ? ATHLETE_TABS_WITH_APPLE_HEALTH : TABS[role]
}

/** Returns the selected screen, or the default screen of the role if the role has no such tab. */
export function getShownScreen(state: Pick<AppState, 'selectedScreen' | 'session'>): ScreenId {
  const role = state.session.user?.role
  const { selectedScreen } = state
  if (selectedScreen === 'privacy' || selectedScreen === 'health-onboarding') return selectedScreen
  const isTab = getScreensForRole(role).some(tab => tab.id === selectedScreen)
  return isTab ? selectedScreen : getDefaultScreenForRole(role)
}
