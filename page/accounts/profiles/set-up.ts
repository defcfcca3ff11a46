import { whenShown } from '../../shell/layout/views';
import { addSettingsCategory } from '../../shell/settings/categories';
import { Tm } from '../../shell/words';
import { setUpProfileMenu } from './profile-menu';

export function setUpProfiles(): void {
  setUpProfileMenu();
  const section = addSettingsCategory({ id: 'profiles', label: Tm('Profiles'), icon: 'category-profiles' });
  let isFilled = false;
  whenShown('settings', () => {
    if (!isFilled) void import('./category').then(({ fillCategory }) => fillCategory(section));
    isFilled = true;
  });
}
