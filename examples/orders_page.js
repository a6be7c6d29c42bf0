// A click on a heading of edit_orders.rv sorts by its column, a second one the other way round.
function orders_Clicked(row, name) {
    const column = /^(.+)_t$/.exec(name)?.[1];
    if (!column) return 0;
    orders.SetSort(`${column} ${orders.sortString === `${column} A` ? "D" : "A"}`);
    orders.Sort();
    return 1;
}
