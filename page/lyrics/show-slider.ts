import { byId } from '../shell/elements';

/** The label tells the value as it is, also where the slider ends before it. */
export function showSlider(sliderId: string, labelId: string, value: number, label: string): void {
  const slider = byId(sliderId, 'input');
  if (slider) slider.value = String(value);
  byId(labelId)?.replaceChildren(label);
}
