/** For what isn't a button to the browser. One that acted before does the new thing from now on. */
export function actAsButton(element: HTMLElement, run: () => void): void {
  element.setAttribute('role', 'button');
  element.tabIndex = 0;
  element.onclick = run;
  element.onkeydown = (event) => {
    const isPress = event.key === 'Enter' || event.key === ' ';
    if (!isPress || event.defaultPrevented || event.target !== element) return;
    event.preventDefault();
    run();
  };
}
